import type { ShownJob } from '@/jobs/cachedJobs';
import type { Job } from '@/jobs/job';
import type { completeSeasonalVisit } from '@/jobs/visitWrites';
import type { ShownChange } from '@/jobs/writes/shownChanges';
import type { JobChange } from '@/jobs/writes/types';
import type { AddConditions } from '@/jobs/writes/writeData';
import type { TimerStep } from '@/jobs/times/steps';
import type { DayStore } from '../day/dayStore';
import type { HomeJob } from '../types';

/** A day's run on the screen: the business's, or a crew member's own. */
export interface Run {
  store: {
    get: () => { jobs: readonly ShownJob[] };
    findJob: (id: string) => ShownJob | undefined;
    showChange: (patches: ReadonlyMap<string, ShownPatch>) => ShownChange;
  };
  reload: () => Promise<void>;
  /** Limits which jobs may be changed here. */
  onlyIf?: AddConditions;
  /** Completes a visit of a season. Tells the user if that fails. */
  completeSeasonal: (job: ShownJob) => Promise<unknown>;
}

export interface HomeDay extends Run {
  store: DayStore;
}

/** Columns of a job that a tap on the run can set. */
export type JobPatch = Partial<
  Pick<Job, 'status' | 'started_at' | 'completed_at' | 'skip_reason' | 'notes' | 'sort_order'>
> & { edited_by?: string | null; edit_reason?: string };

export type ShownPatch = JobPatch & Partial<Pick<Job, 'payment_status'>>;

export interface RunChange extends JobChange<JobPatch> {
  /** True if the change doesn't fit the job on screen: it is sent, but not shown. */
  isHidden?: boolean;
}

export type SeasonalReply = Awaited<ReturnType<typeof completeSeasonalVisit>>;

/**
 * The result of a tap on Done. "queued": the change waits on the phone. "stopped": the job isn't completed by this tap,
 * and the user has been told why if that matters.
 */
export type Completion = { outcome: 'sent' | 'queued' | 'stopped'; seasonal?: SeasonalReply };

/**
 * Changes of the run show at once, and wait on the phone if they can't be sent. Done and Skip of a season's visit need
 * a network.
 */
export interface HomeActions {
  /** Takes the day's jobs in their new order. */
  persistOrder: (jobs: HomeJob[]) => Promise<void>;
  /** `onDone` is called unless the outcome is "stopped". For a season's visit, it gets the backend's reply. */
  markComplete: (
    id: string,
    mode: 'done' | 'bill',
    onDone?: (reply?: SeasonalReply) => void,
  ) => Promise<Completion>;
  markAllComplete: (ids: string[]) => Promise<void>;
  skipJob: (id: string, reason: string) => Promise<void>;
  /** `before` is the note from when the user began to edit. */
  updateJobNotes: (id: string, notes: string, before?: string) => Promise<void>;
  startJob: (id: string) => Promise<void>;
  stopJob: (id: string) => Promise<void>;
  applyTimerStep: (step: TimerStep) => Promise<void>;
  /** Only shows the steps: `applyTimerStep` writes them. */
  publishTimerSteps: (steps: TimerStep[]) => void;
  /** Completes the viewer's running job, as they are moving on to this one. */
  autoCloseOnNavigate: (id: string) => Promise<void>;
  overrideJobTime: (id: string, startedAt: string | null, completedAt: string | null) => Promise<void>;
}
