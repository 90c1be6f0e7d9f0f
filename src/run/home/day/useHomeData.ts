import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { getBusinessToday } from '@/core/businessDay';
import type { BusinessProfile } from '@/app/firstRun/setupItems';
import { DEFAULT_DAY_START } from '@/core/clock';
import { createOrderSaver } from '../actions/orderSaver';
import type { HomeActions } from '../actions/types';
import { useHomeDataActions } from '../actions/useHomeDataActions';
import type { HomeJob } from '../types';
import { refreshUpNext } from '../upNext/notice';
import { updateAnchorTime } from './anchorTime';
import { createDayLoader } from './dayLoader';
import { capacityOn, revenueGoal } from './dayRules';
import { createDayStore, type DayState } from './dayStore';
import { useZoneSetup } from './useZoneSetup';

/** A day's run, and what is shown beside it. The functions stay the same between renders. */
export interface HomeData extends HomeActions {
  /** A load is running while no jobs are shown. */
  loading: boolean;
  /** A load is running. */
  isReading: boolean;
  /** False while the screen starts, and has nothing to draw yet. */
  isReady: boolean;
  /** Rises with each finished load. */
  loadCount: number;
  isAuthed: boolean;
  /** The backend seems out of reach. */
  isOffline: boolean;
  /** The day's jobs; on today also those of other days that were finished today. */
  rawJobs: HomeJob[];
  /** Whether `rawJobs` are those of the viewed day yet. */
  hasDayJobs: boolean;
  /** Left over from the six days before today. */
  pastPendingJobs: HomeJob[];
  setRawJobs: (next: HomeJob[] | ((jobs: HomeJob[]) => HomeJob[])) => void;
  userProfile: BusinessProfile | null;
  /** "HH:MM": when the business usually starts. */
  startTime: string;
  /** "HH:MM": when the user tapped "Start from now" on this day's run. */
  anchorTime: string | null;
  setAnchorTime: (time: string | null) => void;
  dailyRevenueGoal: number;
  dayCapacityMinutes: number;
  /** Loads the day. If a load is running, asks for one more and resolves at once. Never fails. */
  fetchRemoteData: () => Promise<void>;
  /** Loads the day, unless the last load just went well and nothing was written since. */
  reloadIfStale: () => void;
  owedCount: number;
  owedTotal: number;
  declinedCount: number;
  /** Accepted quotes that aren't booked yet. */
  acceptedQuotesCount: number;
  acceptedQuoteClientId: string | null;
  highVolumeServiceTypes: ReadonlySet<string>;
  hasHighVolumeServices: boolean;
  /** The names of the active members, by user id. */
  operatorMap: ReadonlyMap<string, string>;
  crewIds: ReadonlySet<string>;
}

export function useHomeData(dateKey = getBusinessToday()): HomeData {
  const [{ store, orders, loader, setAnchorTime }] = useState(() => createHomeDay(dateKey));
  const state = useSyncExternalStore(store.subscribe, store.get);
  const actions = useHomeDataActions({ store, orders, reload: loader.reload });

  // Layout effects run before the screen's own effects, which may reload the day.
  useLayoutEffect(() => loader.open(), [loader]);
  useLayoutEffect(() => loader.view(dateKey), [loader, dateKey]);
  useZoneSetup(store, state.profile);

  useEffect(() => {
    if (state.jobsDay !== dateKey || dateKey !== getBusinessToday()) return;
    void refreshUpNext({ getJobs: () => store.get().jobs, today: dateKey, screen: 'Home' });
  }, [store, state.jobs, state.jobsDay, dateKey]);

  return useMemo(
    () => ({
      ...shownValues(state, dateKey),
      ...actions,
      setRawJobs: store.setJobs,
      setAnchorTime,
      fetchRemoteData: loader.reload,
      reloadIfStale: loader.reloadIfStale,
    }),
    [state, dateKey, actions, store, setAnchorTime, loader],
  );
}

function createHomeDay(day: string) {
  const store = createDayStore(day);
  const orders = createOrderSaver(store);
  const setAnchorTime = (time: string | null) => updateAnchorTime(store, time);
  return { store, orders, loader: createDayLoader(store, orders), setAnchorTime };
}

function shownValues(state: DayState, day: string) {
  const { jobs, profile, anchor, highVolumeServiceTypes } = state;
  const unbookedQuotes = state.acceptedQuotes.filter(({ id }) => !state.bookedQuoteIds.has(id));
  return {
    loading: state.isLoading && !jobs.length,
    isReading: state.isLoading,
    isReady: state.isCopyRead || state.loadCount > 0,
    loadCount: state.loadCount,
    isAuthed: state.isAuthed,
    isOffline: state.isOffline,
    rawJobs: jobs,
    hasDayJobs: state.jobsDay === day,
    pastPendingJobs: state.pastPendingJobs,
    userProfile: profile,
    startTime: profile?.default_start_time || DEFAULT_DAY_START,
    anchorTime: anchor?.day === day ? anchor.time : null,
    dailyRevenueGoal: revenueGoal(profile?.daily_goal),
    dayCapacityMinutes: capacityOn(day, state.schedules),
    owedCount: state.owedCount,
    owedTotal: state.owedTotal,
    declinedCount: state.declinedCount,
    acceptedQuotesCount: unbookedQuotes.length,
    acceptedQuoteClientId: unbookedQuotes[0]?.client_id ?? null,
    highVolumeServiceTypes,
    hasHighVolumeServices: highVolumeServiceTypes.size > 0,
    operatorMap: state.operatorMap,
    crewIds: state.crewIds,
  };
}
