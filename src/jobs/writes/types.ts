import type { Row } from '@/core/database';
import type { CachedJob } from '@/core/offline/caches';
import type { MoveGuard, TimerGuard } from '@/core/offline/queue';
import type { JobUpdate } from '../job';
import type { ReanchorIntent } from '../types';

export interface JobChange<Patch = JobUpdate> {
  id: string;
  patch: Patch;
  /** The `updated_at` of the job as the member saw it. By default, that of the phone's copy. */
  known?: string | null;
  /** The values that the job must still have, or the change is refused. */
  seen?: Partial<Row<'jobs'>>;
  /** Refuses the change if the job is no longer to be done. */
  whilePending?: boolean;
  /** How to update the later visits if the change is queued. If it is sent at once, the caller updates them. */
  reanchor?: ReanchorIntent;
  /** Refuses the change if anybody else has changed the job since `known`. */
  moveGuard?: MoveGuard;
  timerGuard?: TimerGuard;
}

/** "queued": it waits on the phone. "refused": the job is gone, or no longer fits the change. */
export type WriteOutcome = 'sent' | 'queued' | 'refused';

/** The ids of the jobs. For a write with a filter: a function that finds the same jobs in the phone's copy. */
export type WhichJobs = string[] | ((job: CachedJob) => boolean);

/** The member who made the change. By the time it is sent or queued, somebody else may be signed in. */
export interface ChangeAuthor {
  userId: string | null;
  businessId: string | null;
}
