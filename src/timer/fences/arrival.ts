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
import { AUTOTIMER_RULES } from '@/jobs/times/timerRules';

/**
 * Where fences overlap, the stay goes to the job with the lowest rank: 0 for today's open jobs, 1 for today's other
 * jobs, 2 for other days.
 */
export async function rankOf(jobId: string): Promise<number> {
  // The phone may have started the app for this arrival alone.
  await hydrateAuthCache();
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  if (job?.scheduled_date !== getBusinessToday()) return 2;
  return job.status === 'pending' ? 0 : 1;
}

/** The last report of each job's fence, the newest at the end. `place` is set while the worker counts as inside. */
const NOTED_KEY = 'AUTOTIMER_NOTED';
const Noted = z.array(
  z.object({ jobId: z.string(), place: z.object({ lat: z.number(), lng: z.number() }).optional() }),
);
const MOST_JOBS = 500;

/**
 * Stores what a job's fence reports, and returns whether the worker has just arrived. A worker who lives next door is
 * inside when the fence is set: that is no arrival.
 */
export const noteCrossing = (jobId: string, type: Crossing['type'], place: MapPoint): Promise<boolean> =>
  exclusively(NOTED_KEY, async () => {
    const noted = Noted.safeParse(await readCopy(NOTED_KEY)).data ?? [];
    const isInside = type === 'enter';
    // A worker who reaches a distant fence has left this job.
    const hasLeft = (job: { place?: MapPoint }) =>
      isInside && isApart(job, { place }, 2 * AUTOTIMER_RULES.geofenceRadiusM);
    const known = noted.map((job) => (hasLeft(job) ? { ...job, place: undefined } : job));
    const others = known.filter((job) => job.jobId !== jobId);
    const next = [...others, { jobId, ...(isInside && { place }) }].slice(-MOST_JOBS);
    await storage.set(NOTED_KEY, JSON.stringify(next));
    // The worker has just arrived if they counted as outside before this report. Even a new fence's first report may be
    // an arrival: the app may set new fences when it is opened on site.
    return isInside && known.some((job) => job.jobId === jobId && !job.place);
  });
