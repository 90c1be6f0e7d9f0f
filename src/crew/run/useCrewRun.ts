import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import type { ScreenProps } from '@/app/navigation/routes';
import { useCurrentDay } from '@/app/ui/useCurrentDay';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedUserId } from '@/core/identity';
import { isOnShift } from '@/hours/clockEntry';
import { useRefetchOnAppWake } from '@/app/appWake';
import { refreshUpNext } from '@/run/home/upNext/notice';
import { subscribeAutoClock } from '@/timer/sync/autoClockChanges';
import { clockDayKey } from '@/timer/sync/clockDay';
import { createShiftClock } from './clock/shiftClock';
import { createCrewLoader } from './crewLoader';
import { createCrewStore, type CrewState } from './crewStore';
import { useReturnToDay, useShownDay } from './useShownDay';

/** The member's jobs of a day with their shift, kept up to date while the screen is there. */
export function useCrewRun({ route: { params } }: ScreenProps<'OperatorHome'>) {
  const [{ store, clock, loader }] = useState(createRun);
  const state = useSyncExternalStore(store.subscribe, store.get);
  const today = useCurrentDay(() => dayOfWork(state));
  const shown = useShownDay(params, today);
  const { day } = shown;
  const { fetchData } = loader;

  useLayoutEffect(() => loader.open(), [loader]);
  useLayoutEffect(() => loader.view(day), [loader, day]);
  useReturnToDay(shown, params, today, fetchData);
  useRefetchOnAppWake(fetchData, loader.fetchIfStale);

  const isToday = day === today;
  const followClock = useStableCallback((userId: string) => {
    if (isToday && userId === getCachedUserId()) void fetchData();
  });
  useEffect(() => subscribeAutoClock(followClock), [followClock]);

  useEffect(() => {
    if (!isToday || !state.isDayKnown) return;
    void refreshUpNext({ getJobs: () => store.get().jobs, today, screen: 'OperatorHome' });
  }, [store, state.jobs, state.isDayKnown, isToday, today]);

  return { store, state, clock, today, isToday, shown, fetchData };
}

/** Today. But while the shown shift goes on past midnight, the day on which that shift began. */
const dayOfWork = ({ entry, zone }: CrewState): string =>
  (isOnShift(entry) && entry?.scheduled_date) || clockDayKey(new Date(), zone);

function createRun() {
  const store = createCrewStore(clockDayKey(new Date()), getCachedUserId());
  const clock = createShiftClock(store);
  return { store, clock, loader: createCrewLoader(store, clock) };
}
