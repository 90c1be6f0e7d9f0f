import { getCachedJobs } from '@/core/offline/caches';
import { restarts } from '@/platform/restarts';
import { NEIGHBOUR_SPLIT_RADIUS_M } from '../automation/neighbours';
import { readOwnEvents } from '../eventQueue';
import { isApart } from '../reconcile';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS, timerCheckAfterMs } from '../rules';
import type { FencedJob } from './registration';

/** Once it is on, a phone soon tells where it is. Time in which it sleeps doesn't count. */
const JUST_ON_MS = 30 * MINUTE_MS;

const { geofenceRadiusM, minDwellMs, rejoinWindowMs } = AUTOTIMER_RULES;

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
  const since = events.slice(place + 1);
  const wasElsewhere = since.some((event, i) => {
    if (event.type === 'exit') return false;
    if (isApart(event, last, 2 * geofenceRadiusM)) return true;
    // The fences of neighbours are entered together. But who came later, and stayed for longer than the phone needs to
    // report a departure, had gone on to the neighbour.
    const at = instantOf(event.at);
    const exit = since.slice(i).find(({ jobId: id, type }) => id === event.jobId && type === 'exit');
    const stayed = (exit ? instantOf(exit.at) : now) - at > rejoinWindowMs;
    return stayed && at - instantOf(last.at) >= minDwellMs && isApart(event, last, NEIGHBOUR_SPLIT_RADIUS_M);
  });
  if (wasElsewhere) return true;
  // Else they have just left, while the fences were being set.
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  return now - instantOf(last.at) > timerCheckAfterMs(job?.duration_minutes);
}
