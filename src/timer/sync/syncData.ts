import { getClient } from '@/core/backend/state';
import { dataOf, withTimeout } from '@/core/net';
import { createSender } from '@/core/offline/sender';
import { piecesOf } from '@/core/piecesOf';
import type { VisitLog } from '@/jobs/times/timerRules';
import type { Scope } from '../store/lists';
import { clockDayKey } from './clockDay';
import type { ShiftSpan } from './shiftSpans';

const CALL_MS = 15_000;
const IDS_A_CALL = 100;
const MOST_LOGS = 500;

export type TimerMember = Pick<Scope, 'user' | 'business'>;

/** Saving a visit again updates its row. */
export async function saveRecordedVisits(businessId: string, visits: readonly VisitLog[]): Promise<void> {
  const rows = visits.map(
    ({ jobId, workerId, arrivedAt, departedAt, source, inferredArrival, inferredExit }) => ({
      user_id: businessId,
      job_id: jobId,
      worker_id: workerId,
      arrived_at: arrivedAt,
      departed_at: departedAt,
      source,
      inferred_arrival: !!inferredArrival,
      inferred_exit: !!inferredExit,
    }),
  );
  const options = { onConflict: 'job_id,worker_id,arrived_at' };
  await dataOf(getClient().from('job_time_logs').upsert(rows, options), CALL_MS);
}

export async function fetchTimedJobs(businessId: string, jobIds: readonly string[], ms = CALL_MS) {
  const reads = piecesOf(jobIds, IDS_A_CALL).map((ids) =>
    dataOf(
      getClient()
        .from('jobs')
        .select('id, status, started_at, completed_at, scheduled_date, assigned_to, archived')
        .eq('user_id', businessId)
        .in('id', ids),
      ms,
    ),
  );
  return (await Promise.all(reads)).flat();
}

/** For each visit, the day of the shift that it counts for. Null for a visit that wasn't for work. */
export const fetchShiftDays = (visits: readonly VisitLog[]): Promise<(string | null)[]> =>
  dataOf(
    getClient().rpc('shift_days_of_arrivals', {
      p_job_ids: visits.map(({ jobId }) => jobId),
      p_arrived_ats: visits.map(({ arrivedAt }) => arrivedAt),
      p_days: visits.map(({ arrivedAt }) => clockDayKey(arrivedAt)),
    }),
    CALL_MS,
  );

/** Returns the member's shift of that day, if there is one. */
export async function mergeIntoShift({ user, business }: TimerMember, span: ShiftSpan) {
  // The backend changes the caller's shift, and another member may be signing in by now.
  const sender = createSender(getClient(), user, business);
  if (!(await sender.checkSignIn())) throw new Error('time_account_changed');
  const call = sender.client.rpc('auto_clock_merge', {
    p_day: span.day,
    p_arrived: span.arrivedAt,
    p_departed: span.departedAt,
    ...(span.openSince && { p_open_since: span.openSince }),
  });
  return withTimeout(sender.ask(call), CALL_MS);
}

export async function fetchVisitedJobIds(businessId: string, workerId: string, since: number) {
  const logs = await dataOf(
    getClient()
      .from('job_time_logs')
      .select('job_id')
      .match({ user_id: businessId, worker_id: workerId })
      .gte('arrived_at', new Date(since).toISOString())
      .limit(MOST_LOGS),
    CALL_MS,
  );
  return [...new Set(logs.map(({ job_id }) => job_id))];
}
