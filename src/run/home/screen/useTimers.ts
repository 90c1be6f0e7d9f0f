import { useIsFocused } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { useBanner } from '@/app/ui/useBanner';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { isToDo } from '@/jobs/status';
import { getAppState } from '@/platform/appState';
import { storage } from '@/platform/storage';
import { subscribeAutoDone } from '@/timer/autoTimer';
import { subscribeJobTimerWrites } from '@/timer/jobTimerWrites';
import { useJobTimeVisits, useOneTimer } from '@/timer/useJobTimes';
import type { HomeData } from '../day/useHomeData';

const TIP_MS = 9000;

/** The jobs' times on site, as the cards show them, and the way to start one. */
export function useTimers(data: HomeData, jobIds: string[]) {
  const { rawJobs, userProfile, fetchRemoteData } = data;
  const isFocused = useIsFocused();
  const jobTimes = useJobTimeVisits(jobIds, isFocused);
  useOneTimer(
    rawJobs,
    jobTimes.byJob,
    isFocused,
    data.applyTimerStep,
    userProfile?.tzid,
    data.publishTimerSteps,
  );
  const minuteTick = useMinuteTick(rawJobs.some((job) => isToDo(job) && job.started_at && !job.completed_at));

  useEffect(() => subscribeAutoDone(() => void fetchRemoteData()), [fetchRemoteData]);
  useEffect(
    () =>
      subscribeJobTimerWrites((businessId) => {
        const isOurs = businessId === (getCachedBusinessId() ?? getCachedUserId());
        if (isOurs && getAppState() === 'active') void fetchRemoteData();
      }),
    [fetchRemoteData],
  );

  const [timeTipNotice, showTip] = useBanner<string>();
  async function showTipOnce(): Promise<void> {
    const key = `@job_time_tip_shown_${getCachedBusinessId() ?? 'anon'}`;
    if (await storage.get(key)) return;
    showTip(`${t('home.onSiteTimeTrackingTitle')} — ${t('home.onSiteTimeTrackingBody')}`, TIP_MS);
    await storage.set(key, '1');
  }
  function startWithTimeTip(id: string): Promise<void> {
    showTipOnce().catch(() => {});
    return data.startJob(id);
  }

  return { jobTimes, minuteTick, timeTipNotice, startWithTimeTip };
}

function useMinuteTick(isRunning: boolean): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isRunning) return undefined;
    const tick = () => setNow(Date.now());
    tick();
    const ticking = setInterval(tick, 60_000);
    return () => clearInterval(ticking);
  }, [isRunning]);
  return now;
}
