import { z } from 'zod';
import { getBusinessToday } from '@/core/businessDay';
import { hydrateAuthCache } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { readCopy } from '@/core/offline/readCopy';
import { exclusively } from '@/platform/lock';
import type { Crossing } from '@/platform/fences/types';
import { storage } from '@/platform/storage';
import type { MapPoint } from '@/scheduling/mapPoint';
import { isApart } from '../reconcile';
import { AUTOTIMER_RULES } from '../rules';

/** Which job a stay within several fences is for: 0 is work of today, 1 was done, and 2 is another day's. */
export async function rankOf(jobId: string): Promise<number> {
  // The phone may have started the app for this arrival alone.
  await hydrateAuthCache();
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  if (job?.scheduled_date !== getBusinessToday()) return 2;
  return job.status === 'pending' ? 0 : 1;
}

/** What each job's fence said last, the newest at the end: its place stands for "inside". */
const NOTED_KEY = 'AUTOTIMER_NOTED';
const Noted = z.array(
  z.object({ jobId: z.string(), place: z.object({ lat: z.number(), lng: z.number() }).optional() }),
);
const MOST_JOBS = 500;

/**
 * Notes what a fence tells, and returns whether the worker has arrived: "inside" is an arrival only after "outside", or
 * after "inside" elsewhere. Else the phone was there when it began to watch, as that of a worker who lives next door. Who
 * opens the app on site sets new fences before the phone has noticed the arrival, so what the earlier ones told still
 * counts.
 */
export const noteCrossing = (jobId: string, type: Crossing['type'], place: MapPoint): Promise<boolean> =>
  exclusively(NOTED_KEY, async () => {
    const noted = Noted.safeParse(await readCopy(NOTED_KEY)).data ?? [];
    const isInside = type === 'enter';
    const hasLeft = (job: { place?: MapPoint }) =>
      isInside && isApart(job, { place }, 2 * AUTOTIMER_RULES.geofenceRadiusM);
    const known = noted.map((job) => (hasLeft(job) ? { ...job, place: undefined } : job));
    const others = known.filter((job) => job.jobId !== jobId);
    const next = [...others, { jobId, ...(isInside && { place }) }].slice(-MOST_JOBS);
    await storage.set(NOTED_KEY, JSON.stringify(next));
    return isInside && known.some((job) => job.jobId === jobId && !job.place);
  });
