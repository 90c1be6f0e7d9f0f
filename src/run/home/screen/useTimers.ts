import { useBanner } from '@/app/ui/useBanner';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { useTimerAutomation } from '@/timer/useTimerAutomation';
import type { HomeData } from '../day/useHomeData';

const TIP_MS = 9000;

export function useTimers(data: HomeData, jobIds: string[]) {
  const { jobTimes, minuteTick } = useTimerAutomation({
    jobs: data.rawJobs,
    jobIds,
    tzid: data.userProfile?.tzid,
    applyTimerStep: data.applyTimerStep,
    publishTimerSteps: data.publishTimerSteps,
    reload: data.fetchRemoteData,
  });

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
