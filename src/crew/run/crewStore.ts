import type { TimeEntry } from '@/core/offline/caches';
import { createStore } from '@/core/store';
import type { JobRow } from '@/jobs/job';
import {
  createShownChanges,
  type JobPatches,
  withJobPatches,
  type ShownChange,
} from '@/jobs/writes/shownChanges';
import { compareRunOrder } from '@/scheduling/runOrder';
import { type CrewJobRow, toCrewJob } from './crewJob';

export interface CrewState {
  day: string;
  /** The member's jobs of that day, in run order. */
  jobs: CrewJobRow[];
  isLoading: boolean;
  /** The last load failed, so the phone's copy is shown. */
  isOffline: boolean;
  /** The business's time zone, as last read. */
  zone: string | null;
  /** The member's shift of the shown day. */
  entry: TimeEntry | null;
  /** Whether the shown day was read from the backend or the phone's copy. The copy may lack the day's jobs. */
  isDayKnown: boolean;
  pinHash: string | null;
  /** How many jobs of other runs were done on that day. */
  othersDoneCount: number | null;
  hasTeam: boolean;
}

/** The state of one crew run. It is outside React, so that actions can read the latest value after each `await`. */
export type CrewStore = ReturnType<typeof createCrewStore>;

/** What the actions of the run need from its screen. */
export interface CrewActionInputs {
  store: CrewStore;
  reload: () => Promise<void>;
  /** Today. But while the shown shift goes on past midnight, the day on which that shift began. */
  getToday: () => string;
  /** Asks the member to confirm, and clocks them in. */
  requestClockIn: () => void;
}

export function createCrewStore(day: string, memberId: string | null) {
  const { get, set, subscribe } = createStore<CrewState>({
    day,
    jobs: [],
    isLoading: true,
    isOffline: false,
    zone: null,
    entry: null,
    isDayKnown: false,
    pinHash: null,
    othersDoneCount: null,
    hasTeam: false,
  });
  let rows: JobRow[] = [];
  const shown = new WeakMap<JobRow, CrewJobRow>();
  const changes = createShownChanges<JobRow>();

  function toShown(row: JobRow): CrewJobRow {
    const job = shown.get(row) ?? toCrewJob(row, memberId);
    shown.set(row, job);
    return job;
  }

  function setRows(next: JobRow[], others: Partial<CrewState> = {}): void {
    rows = next;
    set({ ...others, jobs: rows.map(toShown).sort(compareRunOrder) });
  }

  return {
    get,
    set,
    subscribe,
    findJob: (id: string) => get().jobs.find((job) => job.id === id),
    /** The job with all its columns and its client, for the editor. */
    findRow: (id: string) => rows.find((row) => row.id === id),

    showDay: (next: string): void =>
      setRows([], { day: next, entry: null, isDayKnown: false, othersDoneCount: null }),
    showRead: (read: JobRow[], others: Partial<CrewState>): void =>
      setRows(changes.layOver(read), { ...others, isDayKnown: true }),

    showChange(patches: JobPatches<JobRow>): ShownChange {
      const change = changes.add(patches);
      setRows(withJobPatches(rows, patches));
      return change;
    },

    forgetSettledChanges: changes.forgetSettled,
  };
}
