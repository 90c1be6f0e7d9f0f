import { getBusinessToday } from '@/core/businessDay';
import { hydrateAuthCache } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import type { Crossing } from '@/platform/fences/types';
import { storage } from '@/platform/storage';

/** Which job a stay within several fences is for: 0 is work of today, 1 was done, and 2 is another day's. */
export async function rankOf(jobId: string): Promise<number> {
  // The phone may have started the app for this arrival alone.
  await hydrateAuthCache();
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  if (job?.scheduled_date !== getBusinessToday()) return 2;
  return job.status === 'pending' ? 0 : 1;
}

/** The jobs whose fences said "outside" last, the newest at the end. */
const OUTSIDE_KEY = 'AUTOTIMER_OUTSIDE';
const MOST_JOBS = 500;

/**
 * Notes what a fence tells, and returns whether the worker has arrived: "inside" is an arrival only after "outside". Else
 * the phone was there when it began to watch, as that of a worker who lives next door. Who opens the app on site sets new
 * fences before the phone has noticed the arrival, so what the earlier ones told still counts.
 */
export const noteCrossing = (jobId: string, type: Crossing['type']): Promise<boolean> =>
  exclusively(OUTSIDE_KEY, async () => {
    const stored = await readCopy(OUTSIDE_KEY);
    const outside = Array.isArray(stored) ? stored : [];
    const others = outside.filter((id) => id !== jobId);
    const next = type === 'exit' ? [...others, jobId].slice(-MOST_JOBS) : others;
    await storage.set(OUTSIDE_KEY, JSON.stringify(next));
    return type === 'enter' && outside.includes(jobId);
  });
