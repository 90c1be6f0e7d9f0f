import { getCachedJobs } from '@/core/offline/caches';
import { restarts } from '@/platform/restarts';
import { NEIGHBOUR_SPLIT_RADIUS_M } from '../automation/neighbours';
import { readOwnEvents } from '../eventQueue';
import { isApart } from '../reconcile';
import { AUTOTIMER_RULES, instantOf, MINUTE_MS, timerCheckAfterMs } from '@/jobs/times/timerRules';
import type { FencedJob } from './registration';

/**
 * For this long after a restart of the phone, a reported departure may be an old one: the worker may have left while
 * the phone was off.
 */
const JUST_ON_MS = 30 * MINUTE_MS;

const { geofenceRadiusM, minDwellMs, rejoinWindowMs } = AUTOTIMER_RULES;

/**
 * Whether a reported departure may have happened long ago. After new fences were set, or the phone was off, the first
 * report only says where the phone is, not when the worker left.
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
  if (mark && (await restarts.uptimeMs()) < Math.min(mark, JUST_ON_MS)) return true;
  if (!last.watch || last.watch === watch) return false;
  const since = events.slice(place + 1);
  const wasElsewhere = since.some((event, i) => {
    if (event.type === 'exit') return false;
    if (isApart(event, last, 2 * geofenceRadiusM)) return true;
    // `event` is the arrival at a neighbouring job. Usually, a worker enters the fences of neighbouring jobs together.
    // If they entered the second fence only after some minutes, and stayed in it, they had gone on to the second job.
    const at = instantOf(event.at);
    const exit = since.slice(i).find(({ jobId: id, type }) => id === event.jobId && type === 'exit');
    const stayed = (exit ? instantOf(exit.at) : now) - at > rejoinWindowMs;
    return stayed && at - instantOf(last.at) >= minDwellMs && isApart(event, last, NEIGHBOUR_SPLIT_RADIUS_M);
  });
  if (wasElsewhere) return true;
  // Nothing shows that the worker was elsewhere. So the departure was missed only if the job should have been over long
  // ago.
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  return now - instantOf(last.at) > timerCheckAfterMs(job?.duration_minutes);
}
