import { logger } from '@/core/logging/logger';
import { type TimedWork, workEndedAt } from '@/jobs/workEnd';
import { skipSeasonal } from './seasonalVisit';
import { changeJob } from './taps';
import type { HomeDay, JobPatch, RunChange } from './types';

export async function skipJob(home: HomeDay, id: string, reason: string): Promise<void> {
  logger.logEvent('job_skipped', { jobId: id });
  const job = home.store.findJob(id);
  if (job?.seasonal_plan_id) return skipSeasonal(home.store, job, reason);
  await changeJob(home, skipChange(job ?? { id }, reason));
}

type Visit = TimedWork & { id: string };

/** The skip is refused if somebody has moved the visit to another day since. */
export const skipChange = (visit: Visit, reason: string, now?: Date): RunChange => ({
  id: visit.id,
  patch: skipPatch(visit, reason, now),
  seen: { scheduled_date: visit.scheduled_date },
});

/** The time on site ends with the skip, unless the timer was stopped before. */
function skipPatch(job: TimedWork, skip_reason: string, now?: Date): JobPatch {
  const patch: JobPatch = { status: 'skipped', skip_reason };
  if (job.started_at && !job.completed_at) patch.completed_at = workEndedAt(job, now);
  if (job.completed_at && !job.started_at) patch.completed_at = null;
  return patch;
}
