import { getIsoDateInTz, resolveBusinessTz } from '@/core/businessDay';
import { getCachedUserId, hydrateAuthCache } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { bookedEnd, endOfWorkOn } from '@/jobs/workEnd';
import { restarts } from '@/platform/restarts';
import { type GeofenceEvent, readOwnEvents } from '../eventQueue';
import { instantOf } from '../rules';
import type { FencedJob } from './registration';

/**
 * A phone that was off says where it is once it is on again, and not when its worker left the job: they did by `now`.
 * Null for a departure that it has noticed.
 */
export async function guessMissedExit(
  { jobId, workerId, businessId }: FencedJob,
  now: string,
): Promise<Pick<GeofenceEvent, 'at' | 'shiftEndedAt'> | null> {
  const events = await readOwnEvents(workerId, businessId);
  const last = events.findLast((event) => event.jobId === jobId);
  if (last?.type !== 'enter' || last.mark === undefined || !(await restarts.wasOffSince(last.mark)))
    return null;

  if (!getCachedUserId()) await hydrateAuthCache(); // the zone, after a start in the background
  const job = (await getCachedJobs()).find(({ id }) => id === jobId);
  const left = bookedEnd(last.at, job?.duration_minutes);
  const zone = resolveBusinessTz();
  const endOfWork = endOfWorkOn(getIsoDateInTz(zone, last.at), zone);
  const byNow = (instant: number) => new Date(Math.min(instant, instantOf(now))).toISOString();
  return { at: byNow(left), shiftEndedAt: byNow(Math.max(left, endOfWork)) };
}
