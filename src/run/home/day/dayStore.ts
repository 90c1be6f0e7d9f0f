import { getBusinessDayRange, resolveBusinessTz } from '@/core/businessDay';
import type { BusinessProfile } from '@/onboarding/setupItems';
import type { HomeJob } from '../types';
import { type DaySchedule, jobsOfDay, leftovers } from './dayRules';

export interface DayState {
  /** The day that is viewed. */
  day: string;
  jobs: HomeJob[];
  /** The day that `jobs` are known to be of. */
  jobsDay: string | null;
  pastPendingJobs: HomeJob[];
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

/** By job id. */
export type JobPatches = ReadonlyMap<string, Partial<HomeJob>>;

/** A change that is shown before the backend has it. */
export interface ShownChange {
  /** The backend or the queue has it: a load that begins from now on will bring it. */
  settle: () => void;
  /** It will not be made: the next list that is shown is without it. */
  withdraw: () => void;
}

export type DayStore = ReturnType<typeof createDayStore>;

/** What one home screen shows. Loads and taps read and change it between their waits, so it lives outside React. */
export function createDayStore(day: string) {
  let state = emptyState(day);
  const listeners = new Set<() => void>();
  // A list that was read before a tap's write arrived would undo the tap, so these are laid over each list.
  const changes = new Set<{ patches: JobPatches; isSettled: boolean }>();

  function set(next: Partial<DayState>): void {
    state = { ...state, ...next };
    for (const listener of listeners) listener();
  }

  const setJobs = (next: HomeJob[] | ((jobs: HomeJob[]) => HomeJob[])): void =>
    set({ jobs: typeof next === 'function' ? next(state.jobs) : next });

  const zone = () => resolveBusinessTz(state.profile?.tzid);
  const today = () => getBusinessDayRange(zone());

  return {
    get: () => state,
    set,
    setJobs,
    zone,
    today,
    subscribe: (listener: () => void): (() => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    findJob: (id: string) => state.jobs.find((job) => job.id === id),

    /** Shows the viewed day's share of jobs that were fetched or cached. */
    showJobs(read: HomeJob[], jobsDay: string | null): void {
      const all = [...changes].reduce((jobs, { patches }) => patched(jobs, patches), read);
      const range = today();
      set({
        jobs: jobsOfDay(all, state.day, range),
        jobsDay,
        pastPendingJobs: leftovers(all, range.todayDateStr),
      });
    },

    showChange(patches: JobPatches): ShownChange {
      const change = { patches, isSettled: false };
      changes.add(change);
      setJobs((jobs) => patched(jobs, patches));
      return { settle: () => void (change.isSettled = true), withdraw: () => void changes.delete(change) };
    },

    /** For a load that is about to read. */
    forgetSettledChanges(): void {
      for (const change of changes) if (change.isSettled) changes.delete(change);
    },
  };
}

const patched = (jobs: HomeJob[], patches: JobPatches): HomeJob[] =>
  jobs.map((job) => (patches.has(job.id) ? { ...job, ...patches.get(job.id) } : job));

const emptyState = (day: string): DayState => ({
  day,
  jobs: [],
  jobsDay: null,
  pastPendingJobs: [],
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
