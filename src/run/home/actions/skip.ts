import { logger } from '@/core/logging/logger';
import { skipChange } from '@/jobs/skipChange';
import { skipSeasonal } from './seasonalVisit';
import { changeJob } from './taps';
import type { HomeDay } from './types';

export async function skipJob(home: HomeDay, id: string, reason: string): Promise<void> {
  logger.logEvent('job_skipped', { jobId: id });
  const job = home.store.findJob(id);
  if (job?.seasonal_plan_id) return skipSeasonal(home.store, job, reason);
  await changeJob(home, skipChange(job ?? { id }, reason));
}
