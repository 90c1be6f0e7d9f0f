import { getBusinessToday } from '@/core/businessDay';
import { getCachedJobs } from '@/core/offline/caches';

/** Which job a stay within several fences is for: 0 is work of today, 1 was done, and 2 is another day's. */
export async function rankOf(jobId: string): Promise<number> {
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  if (job?.scheduled_date !== getBusinessToday()) return 2;
  return job.status === 'pending' ? 0 : 1;
}
