import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';
import { loadVisitStates } from './moveData';
import type { BulkMove, BulkMoveResult, MovedVisitNotice } from './types';

const MOVE_MS = 20_000;

/** Many moves in one call, which is never repeated or queued. The backend doesn't say which rows it passed over. */
export async function runBulkMove(businessId: string, moves: BulkMove[]): Promise<BulkMoveResult> {
  if (!moves.length) return { requested: 0, moved: 0 };
  const moved = await writeJobsOnline(
    moves.map(({ id }) => id),
    () => dataOf(getClient().rpc('bulk_move_jobs', { p_business_id: businessId, p_moves: moves }), MOVE_MS),
  );
  return { requested: moves.length, moved: Number(moved) || 0 };
}

type OnDay = Pick<BulkMove, 'id' | 'scheduled_date'>;

/** The `moves` that `runBulkMove` has made, to tell their clients. Empty if they can't be read. */
export async function confirmedMovedJobs(
  businessId: string,
  moves: OnDay[],
  before: OnDay[],
  movedCount: number,
): Promise<MovedVisitNotice[]> {
  const previousDates = new Map(before.map((job) => [job.id, job.scheduled_date]));
  const candidates = moves.flatMap(({ id, scheduled_date: toDate }) => {
    const previousDate = previousDates.get(id);
    return previousDate ? [{ id, previousDate, toDate }] : [];
  });
  let confirmed = candidates;
  if (movedCount !== moves.length) {
    const ids = candidates.map(({ id }) => id);
    const now = await loadVisitStates(businessId, ids).catch(() => []);
    const dates = new Map(now.map((job) => [job.id, job.scheduled_date]));
    confirmed = candidates.filter(
      ({ id, previousDate, toDate }) => toDate !== previousDate && dates.get(id) === toDate,
    );
  }
  return confirmed.map(({ id, previousDate }) => ({ id, previousDate }));
}
