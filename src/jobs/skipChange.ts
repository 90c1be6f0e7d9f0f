import type { Job } from './job';
import { type TimedWork, workEndedAt } from './workEnd';
import type { JobChange } from './writes/types';

type SkipPatch = Partial<Pick<Job, 'status' | 'skip_reason' | 'completed_at'>>;
type Visit = TimedWork & { id: string };

/** The skip is refused if the visit is no longer on the day that the user saw. */
export const skipChange = (visit: Visit, reason: string, now?: Date): JobChange<SkipPatch> => ({
  id: visit.id,
  patch: skipPatch(visit, reason, now),
  seen: { scheduled_date: visit.scheduled_date },
});

/** A skip also stops a running timer. */
function skipPatch(job: TimedWork, skip_reason: string, now?: Date): SkipPatch {
  const patch: SkipPatch = { status: 'skipped', skip_reason };
  if (job.started_at && !job.completed_at) patch.completed_at = workEndedAt(job, now);
  if (job.completed_at && !job.started_at) patch.completed_at = null;
  return patch;
}
