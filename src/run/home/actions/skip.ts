import { logger } from '@/core/logging/logger';
import { type Work, workEndedAt } from '@/jobs/workEnd';
import { skipSeasonal } from './seasonalVisit';
import { changeJob } from './taps';
import type { HomeDay, JobPatch } from './types';

export async function skipJob(home: HomeDay, id: string, reason: string): Promise<void> {
  logger.logEvent('job_skipped', { jobId: id });
  const job = home.store.findJob(id);
  if (job?.seasonal_plan_id) return skipSeasonal(home.store, id, reason);
  await changeJob(home, { id, patch: skipPatch(job, reason) });
}

/** The time on site ends with the skip, unless the timer was stopped before. */
export function skipPatch(job: Work | undefined, skip_reason: string, now?: Date): JobPatch {
  const patch: JobPatch = { status: 'skipped', skip_reason };
  if (job?.started_at && !job.completed_at) patch.completed_at = workEndedAt(job, now);
  if (job?.completed_at && !job.started_at) patch.completed_at = null;
  return patch;
}
