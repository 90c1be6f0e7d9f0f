import { logger } from '@/core/logging/logger';
import { isPaid } from './complete';
import { skipSeasonal } from './seasonalVisit';
import { changeJob } from './taps';
import type { HomeDay, JobPatch } from './types';

export async function skipJob(home: HomeDay, id: string, reason: string): Promise<void> {
  logger.logEvent('job_skipped', { jobId: id });
  const job = home.store.findJob(id);
  if (job?.seasonal_plan_id) return skipSeasonal(home.store, id, reason);
  if (isPaid(job)) return;

  const patch: JobPatch = { status: 'skipped', skip_reason: reason };
  // The time on site ends with the skip, unless the timer was stopped before.
  if (job?.started_at) patch.completed_at = job.completed_at ?? new Date().toISOString();
  else if (job?.completed_at) patch.completed_at = null;
  await changeJob(home, { id, patch });
}
