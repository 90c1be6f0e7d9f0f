import { getBusinessToday } from '@/core/businessDay';
import { hydrateAuthCache } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import type { FencedJob } from './registration';

/** Which job a stay within several fences is for: 0 is work of today, 1 was done, and 2 is another day's. */
export async function rankOf(jobId: string): Promise<number> {
  // The phone may have started the app for this arrival alone.
  await hydrateAuthCache();
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  if (job?.scheduled_date !== getBusinessToday()) return 2;
  return job.status === 'pending' ? 0 : 1;
}

/** The jobs of which the present fences have told something. */
const TOLD_KEY = 'AUTOTIMER_TOLD';

/** Whether the fence tells for the first time. Then the worker hasn't crossed it: that is where the phone was all along. */
export const isFirstReport = ({ jobId, watch }: FencedJob): Promise<boolean> =>
  exclusively(TOLD_KEY, async () => {
    const stored = await readCopy(TOLD_KEY);
    const [ofWatch, ...told] = Array.isArray(stored) ? stored : [];
    if (ofWatch === watch && told.includes(jobId)) return false;
    await storage.set(TOLD_KEY, JSON.stringify([watch, ...(ofWatch === watch ? told : []), jobId]));
    return true;
  });
