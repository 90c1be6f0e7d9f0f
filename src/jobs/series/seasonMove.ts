import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import type { JobUpdate } from '../job';
import { versionAfterOwnWrites, withClientsRepeatingJobs } from '../writes/phoneCopy';
import { writeJobsOnline } from '../writes/writeOnline';
import { REQUEST_MS } from './laterVisits';

interface BillingSeasonMove {
  jobId: string;
  originalDate: string;
  newDate: string;
  updates: JobUpdate;
  /** The version of the visit that the user moved. */
  expectedUpdatedAt?: string | null;
}

/**
 * Columns that aren't simply copied from `updates`. The server sets the day and the version itself. The other four are
 * only sent to reopen a skipped visit, and then all together.
 */
const SET_BY_MOVE = ['scheduled_date', 'updated_at', 'status', 'skip_reason', 'started_at', 'completed_at'];

const moveAnswer = z.object({
  refused: z.boolean(),
  reason: z.string().catch('seasonal_move_stale'),
});

/** Moves a visit of a season that is still billed, and the later visits with it: either all of them or none. */
export const moveBillingSeasonVisit = async (move: BillingSeasonMove) =>
  writeJobsOnline(
    await withClientsRepeatingJobs(move.jobId),
    () => sendMove(move),
    ({ status }) => status === 'done',
  );

async function sendMove(
  move: BillingSeasonMove,
): Promise<{ status: 'done' } | { status: 'refused'; reason: string }> {
  const { status, skip_reason, started_at, completed_at } = move.updates;
  const isReopening =
    status === 'pending' && [skip_reason, started_at, completed_at].every((value) => value === null);
  const others = Object.entries(move.updates).filter(([column]) => !SET_BY_MOVE.includes(column));
  const call = getClient().rpc('move_billing_season_visit', {
    p_job_id: move.jobId,
    p_from_date: move.originalDate,
    p_new_date: move.newDate,
    p_updates: {
      ...Object.fromEntries(others),
      ...(isReopening && { status, skip_reason: null, started_at: null, completed_at: null }),
    },
    p_expected_updated_at: await versionAfterOwnWrites(move.jobId, move.expectedUpdatedAt),
  });
  const { success, data } = moveAnswer.safeParse(await dataOf(call, REQUEST_MS));
  if (!success) throw new Error('seasonal_move_invalid');
  return data.refused ? { status: 'refused', reason: data.reason } : { status: 'done' };
}

export const billingSeasonMoveCopy = (reason: string): string =>
  t(
    reason === 'seasonal_chain_incomplete' ? 'seasonals.ongoingDoesNotFit' : 'quickAdd.futureVisitsUnchanged',
  );
