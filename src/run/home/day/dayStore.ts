import { getBusinessDayRange, resolveBusinessTz } from '@/core/businessDay';
import { createStore } from '@/core/store';
import {
  createShownChanges,
  type JobPatches,
  withJobPatches,
  type ShownChange,
} from '@/jobs/writes/shownChanges';
import type { BusinessProfile } from '@/app/firstRun/setupItems';
import type { HomeJob } from '../types';
import { type DaySchedule, jobsShownOn, leftovers } from './dayRules';

export interface DayState {
  /** The day that is viewed. */
  day: string;
  jobs: HomeJob[];
  /** The day that `jobs` belong to; null while unknown. */
  jobsDay: string | null;
  pastPendingJobs: HomeJob[];
  /** Whether the phone's copy was read. */
  isCopyRead: boolean;
  isLoading: boolean;
  loadCount: number;
  isAuthed: boolean;
  isOffline: boolean;
  profile: BusinessProfile | null;
  schedules: DaySchedule[];
  anchor: { day: string; time: string | null } | null;
  owedCount: number;
  owedTotal: number;
  declinedCount: number;
  acceptedQuotes: { id: string; client_id: string | null }[];
  bookedQuoteIds: ReadonlySet<string>;
  highVolumeServiceTypes: ReadonlySet<string>;
  operatorMap: ReadonlyMap<string, string>;
  crewIds: ReadonlySet<string>;
}

export type DayStore = ReturnType<typeof createDayStore>;

/** The state of one home screen. It lives outside React, as loads and taps need its latest value after each `await`. */
export function createDayStore(day: string) {
  const { get, set, subscribe } = createStore(emptyState(day));
  const changes = createShownChanges<HomeJob>();

  const setJobs = (next: HomeJob[] | ((jobs: HomeJob[]) => HomeJob[])): void =>
    set({ jobs: typeof next === 'function' ? next(get().jobs) : next });

  const zone = () => resolveBusinessTz(get().profile?.tzid);
  const today = () => getBusinessDayRange(zone());

  return {
    get,
    set,
    setJobs,
    zone,
    today,
    subscribe,
    findJob: (id: string) => get().jobs.find((job) => job.id === id),

    /** Of the jobs that were fetched or cached, shows those of the viewed day. */
    showJobs(read: HomeJob[], jobsDay: string | null): void {
      const all = changes.layOver(read);
      const range = today();
      set({
        jobs: jobsShownOn(all, get().day, range),
        jobsDay,
        pastPendingJobs: leftovers(all, range.todayDateStr),
      });
    },

    showChange(patches: JobPatches<HomeJob>): ShownChange {
      const change = changes.add(patches);
      setJobs((jobs) => withJobPatches(jobs, patches));
      return change;
    },

    forgetSettledChanges: changes.forgetSettled,
  };
}

const emptyState = (day: string): DayState => ({
  day,
  jobs: [],
  jobsDay: null,
  pastPendingJobs: [],
  isCopyRead: false,
  isLoading: true,
  loadCount: 0,
  isAuthed: false,
  isOffline: false,
  profile: null,
  schedules: [],
  anchor: null,
  owedCount: 0,
  owedTotal: 0,
  declinedCount: 0,
  acceptedQuotes: [],
  bookedQuoteIds: new Set(),
  highVolumeServiceTypes: new Set(),
  operatorMap: new Map(),
  crewIds: new Set(),
});
