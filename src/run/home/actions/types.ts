import type { Job } from '@/jobs/job';
import type { completeSeasonalVisit } from '@/jobs/visitWrites';
import type { JobChange } from '@/jobs/writes/types';
import type { TimerStep } from '@/timer/steps';
import type { DayStore } from '../day/dayStore';
import type { HomeJob } from '../types';

/** What the actions share with the loader. */
export interface HomeDay {
  store: DayStore;
  reload: () => Promise<void>;
}

/** Columns of a job that a tap on the run can set. */
export type JobPatch = Partial<
  Pick<Job, 'status' | 'started_at' | 'completed_at' | 'skip_reason' | 'notes' | 'sort_order'>
> & { edited_by?: string | null; edit_reason?: string };

export interface RunChange extends JobChange<JobPatch> {
  /** The job on screen doesn't fit the change, though the backend's may. */
  isHidden?: boolean;
}

export type SeasonalReply = Awaited<ReturnType<typeof completeSeasonalVisit>>;

/**
 * What became of a tap on Done. "queued": it is done here and waits on the phone for a network. "stopped": it is
 * not done by this tap, and whatever there was to say has been said.
 */
export type Completion = { outcome: 'sent' | 'queued' | 'stopped'; seasonal?: SeasonalReply };

/** The writes of the run. Each shows at once, and fails only when the phone can't even keep it for later. */
export interface HomeActions {
  /** Takes the day's jobs in their new order. */
  persistOrder: (jobs: HomeJob[]) => Promise<void>;
  onDragEnd: (drag: { data: HomeJob[] }) => Promise<void>;
  /** `onDone` is called unless the outcome is "stopped"; a season's visit hands it the backend's reply. */
  markComplete: (
    id: string,
    mode: 'done' | 'bill',
    onDone?: (reply?: SeasonalReply) => void,
  ) => Promise<Completion>;
  markAllComplete: (ids: string[]) => Promise<void>;
  skipJob: (id: string, reason: string) => Promise<void>;
  updateJobNotes: (id: string, notes: string) => Promise<void>;
  startJob: (id: string) => Promise<void>;
  stopJob: (id: string) => Promise<void>;
  applyTimerStep: (step: TimerStep) => Promise<void>;
  /** Only shows them: whoever planned the steps has written them. */
  publishTimerSteps: (steps: TimerStep[]) => void;
  /** Completes the viewer's running job, as they are moving on to this one. */
  autoCloseOnNavigate: (id: string) => Promise<void>;
  overrideJobTime: (id: string, startedAt: string | null, completedAt: string | null) => Promise<void>;
}
