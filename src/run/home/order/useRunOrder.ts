import { useCallback, useMemo, useState } from 'react';
import { toastError } from '@/core/dialogs';
import { useBusy } from '@/app/ui/useOneAtATime';
import { logger } from '@/core/logging/logger';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { nowIn } from '@/scheduling/clock';
import { type LockChange, saveReorderLocks } from '@/scheduling/locks/jobLocks';
import { optimizeRouteForDate } from '@/scheduling/optimiser/optimizeRoute';
import type { OptimizeRouteResult } from '@/scheduling/optimiser/types';
import type { RouteDirection } from '@/scheduling/route';
import { compareRunOrder } from '@/scheduling/runOrder';
import { useHomeRunBuilder } from '../runBuilder';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import { reportOptimised } from './optimise';
import {
  buildDayRun,
  type JobWithWindow,
  jobsOf,
  mergeIntoDayOrder,
  retimeInOrder,
  type RunClock,
  withRouteStopsFirst,
  withWindowsOf,
} from './dayRun';
import { useNavigate } from './useNavigate';

type HomeCoords = { lat: number; lng: number } | null;

/** The shown day's run: its stops in order and with their times, the ways to change it, the way to a stop. */
export function useRunOrder(scope: HomeScope) {
  const timed = useTimedRun(scope);
  return {
    ...timed,
    ...useReordering(scope),
    ...useOptimising(scope, timed.homeCoords),
    ...useNavigate(scope),
  };
}

function useTimedRun({ data, day, isToday, tzid, filter }: HomeScope) {
  const { rawJobs, operatorMap, userProfile, startTime, anchorTime, highVolumeServiceTypes } = data;
  const language = useLanguage();
  const [lat, lng] = [userProfile?.home_lat, userProfile?.home_lng];
  const homeCoords = useMemo(
    (): HomeCoords => (typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : null),
    [lat, lng],
  );
  const runs = useHomeRunBuilder({
    rawJobs,
    currentDateStr: day,
    operatorFilter: filter,
    operatorMap,
    profileId: userProfile?.id,
    startTime,
    anchorTime,
    homeCoords,
    effectiveTzid: tzid,
    isViewingToday: isToday,
  });

  const readClock = useCallback((): RunClock => {
    const { hour, minute } = nowIn(tzid);
    const nowMinutes = isToday ? hour * 60 + minute : null;
    return { date: day, tzid, startTime, anchorTime, home: homeCoords, nowMinutes };
  }, [day, isToday, tzid, startTime, anchorTime, homeCoords]);

  const lists = useMemo(() => {
    const dayRun = buildDayRun(runs, { filter, names: operatorMap }, readClock());
    // The backend can't place a visit that it doesn't have yet.
    const movable = runs.allTodayScheduled.filter(({ status }) => status === 'pending').sort(compareRunOrder);
    return {
      dayRun,
      /** `dayRun` without its headings. */
      dayRunJobs: jobsOf(dayRun),
      displayRun: withRouteStopsFirst(dayRun, runs.allTodayScheduled, highVolumeServiceTypes),
      reorderJobs: withWindowsOf(dayRun, movable),
    };
    // eslint-disable-next-line react/exhaustive-deps -- the headings are in the app's language
  }, [runs, filter, operatorMap, readClock, highVolumeServiceTypes, language]);

  const retimeOrder = (jobs: readonly JobWithWindow[]) => retimeInOrder(jobs, runs.myRunId, readClock());
  return { ...runs, ...lists, homeCoords, retimeOrder };
}

function useReordering({ data, day, toasts }: HomeScope) {
  const [reorderVisible, setReorderVisible] = useState(false);

  function openReorder(): void {
    if (data.isOffline) toasts.showToast(t('home.reorderRequiresInternet'));
    else setReorderVisible(true);
  }

  async function handleManualReorderConfirm(ordered: readonly HomeJob[], locks: readonly LockChange[] = []) {
    setReorderVisible(false);
    if (locks.length && !(await saveReorderLocks(locks))) return data.fetchRemoteData();
    try {
      await data.persistOrder(mergeIntoDayOrder(data.rawJobs, day, ordered));
      toasts.showToast(t('home.runReordered'));
    } catch {
      toasts.showToast(t('home.reorderSavedOffline'));
    }
    // The shown jobs know neither their new locks nor the versions that these gave them.
    if (locks.length) await data.fetchRemoteData();
  }

  return {
    reorderVisible,
    openReorder,
    closeReorder: () => setReorderVisible(false),
    handleManualReorderConfirm,
  };
}

function useOptimising({ data, day, tzid, filter, navigation }: HomeScope, home: HomeCoords) {
  const [isOptimising, whileOptimising] = useBusy();

  const optimizeRun = (direction: RouteDirection) =>
    whileOptimising(async () => {
      const options = { direction, operatorFilter: filter, startTime: data.startTime, tzid };
      const result = await optimizeRouteForDate(day, home, options).catch((): OptimizeRouteResult => ({
        ok: false,
        changed: false,
        reason: 'no_user',
      }));
      const { ok, changed, reason = null } = result;
      logger.logEvent('route_optimize_result', { ok, changed, reason, direction });
      await reportOptimised(result, data.rawJobs, {
        reload: data.fetchRemoteData,
        openSettings: () => navigation.navigate('Settings', { section: 'profile' }),
      });
    });

  async function optimiseFromHeader(): Promise<void> {
    if (data.isOffline) return toastError(t('runHeader.optimizeOffline'));
    await optimizeRun(data.userProfile?.optimize_direction === 'nearest' ? 'nearest' : 'farthest');
  }

  return { optimizeRun, optimiseFromHeader, isOptimising };
}
