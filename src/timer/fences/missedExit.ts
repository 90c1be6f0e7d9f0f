import { getCachedJobs } from '@/core/offline/caches';
import { restarts } from '@/platform/restarts';
import { readOwnEvents } from '../eventQueue';
import { isApart } from '../reconcile';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS, timerCheckAfterMs } from '../rules';
import type { FencedJob } from './registration';

/** Once it is on, a phone soon tells where it is. Time in which it sleeps doesn't count. */
const JUST_ON_MS = 30 * MINUTE_MS;

/**
 * Whether the departure that the phone reports may be long ago. New fences, and a phone that was off, first tell where it
 * is, not when its worker left the job.
 */
export async function isMissedExit(
  { jobId, workerId, businessId, watch }: FencedJob,
  now: number,
): Promise<boolean> {
  const events = await readOwnEvents(workerId, businessId);
  const place = events.findLastIndex((event) => event.jobId === jobId);
  const last = events[place];
  if (last?.type !== 'enter') return false;
  const { mark = 0 } = last;
  if (mark && (await restarts.onFor()) < Math.min(mark, JUST_ON_MS)) return true;
  if (!last.watch || last.watch === watch) return false;
  // The fences of neighbours, and of a client's next visit, are entered together.
  const wasElsewhere = events
    .slice(place)
    .some((event) => event.type === 'enter' && isApart(event, last, 2 * AUTOTIMER_RULES.geofenceRadiusM));
  if (wasElsewhere) return true;
  // Else they have just left, while the fences were being set.
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  return now - instantOf(last.at) > timerCheckAfterMs(job?.duration_minutes);
}
