import type { Row } from '@/core/database';
import type { CachedJob } from '@/core/offline/caches';
import type { MoveGuard, TimerGuard } from '@/core/offline/queue';
import type { JobUpdate } from '../job';
import type { ReanchorIntent } from '../types';

export interface JobChange<Patch = JobUpdate> {
  id: string;
  patch: Patch;
  /** The `updated_at` of the job as the member saw it. Without it, the phone's copy tells. */
  known?: string | null;
  /** What the job must still have, as the member saw it. Else the change is refused. */
  seen?: Partial<Row<'jobs'>>;
  /** For a job that is still to be done. Else the change is refused. */
  whilePending?: boolean;
  /** How the series follows if the change is queued. After "sent" that is left to the caller. */
  reanchor?: ReanchorIntent;
  /** With it the change is refused when anybody else has changed the job since `known`. */
  moveGuard?: MoveGuard;
  timerGuard?: TimerGuard;
}

/** "queued": it waits on the phone. "refused": the job is gone, or no longer fits the change. */
export type WriteOutcome = 'sent' | 'queued' | 'refused';

/** Jobs by their ids. For a write by a filter: a test that picks the same jobs from the phone's copy. */
export type WhichJobs = string[] | ((job: CachedJob) => boolean);

/** Whose change it is. By the time it is sent or queued, somebody else may be signed in. */
export interface ChangeAuthor {
  userId: string | null;
  businessId: string | null;
}
