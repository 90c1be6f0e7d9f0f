import { humanizeDbError } from '@/core/dbErrors';
import { t } from '@/i18n/messages';
import { moveJob } from '@/jobs/series/moveJob';
import { sendQueueFor } from '@/jobs/writes/waiting';
import { crewOf } from '../crewOf';
import { probeVisit } from './moveData';
import { emptyOutcome, leftJob, refusalText } from './outcome';
import { rebuildSeries, type SeriesMove } from './rebuildSeries';
import type { MovedVisit, MoveOutcome, MoveRunOptions, PlannedMove } from './types';

/** What became of one move. */
type Result =
  | { is: 'moved'; canTellClient: boolean }
  | { is: 'queued' }
  | { is: 'left'; reason: string }
  | { is: 'unknown'; wasQueued: boolean };

/** The write failed or waits on the phone, and may have reached the backend all the same. */
type Unconfirmed = { is: 'unconfirmed'; reason: string; wasQueued: boolean };

/**
 * Moves one visit after the other, and stops at the first write that the backend doesn't confirm. So at most one
 * move waits on the phone, and the outcome tells where every job is. It never throws.
 */
export async function executeMoves(
  moves: readonly PlannedMove[],
  options: MoveRunOptions,
): Promise<MoveOutcome> {
  const outcome = emptyOutcome();
  const series: SeriesMove[] = [];

  for (const move of moves) {
    const { job } = move;
    if (outcome.stopped) {
      outcome.left.push(leftJob(job, t('phaseM1.notTried')));
      continue;
    }
    const written = await write(move, options);
    outcome.stopped = written.is === 'unconfirmed';
    const result = written.is === 'unconfirmed' ? await lookUp(move, written, options.businessId) : written;

    switch (result.is) {
      case 'moved': {
        const visit = { ...visitOf(move, options.ownerId), canTellClient: result.canTellClient };
        outcome.moved.push(visit);
        if (move.scope === 'all_following') series.push({ job, visit });
        break;
      }
      case 'queued':
        outcome.queuedOffline = true;
        outcome.moved.push({ ...visitOf(move, options.ownerId), queuedOffline: true });
        break;
      case 'left':
        outcome.left.push(leftJob(job, result.reason));
        break;
      case 'unknown':
        outcome.unknown += 1;
        outcome.queuedOffline = result.wasQueued;
        outcome.left.push(leftJob(job, t('phaseM1.unknownState')));
    }
  }

  if (outcome.stopped) outcome.seriesSkipped = series.length;
  else await rebuildSeries(options.businessId, series, outcome);
  return outcome;
}

async function write(
  { job, toDate, sortOrder }: PlannedMove,
  { businessId, ownerId }: MoveRunOptions,
): Promise<Result | Unconfirmed> {
  try {
    // The series follow after the last visit: one that follows now could take visits along that are still to move.
    const result = await moveJob({
      job,
      toDate,
      scope: 'this_one',
      quiet: true,
      businessId,
      ownerId,
      updates: { sort_order: sortOrder },
    });
    if (result.queuedOffline)
      return { is: 'unconfirmed', reason: t('phaseM1.queuedOffline'), wasQueued: true };
    if (result.dateSaved) return { is: 'moved', canTellClient: result.canTellClient };
    const reason = refusalText(result.refusedReason);
    const isOffline = reason === t('phase3.crewMoveOnlineRequired');
    return isOffline ? { is: 'unconfirmed', reason, wasQueued: false } : { is: 'left', reason };
  } catch (failure) {
    const reason = humanizeDbError(failure, t('calendar.moveFailedFallback'));
    return { is: 'unconfirmed', reason, wasQueued: false };
  }
}

async function lookUp(
  { job, toDate }: PlannedMove,
  { reason, wasQueued }: Unconfirmed,
  businessId: string,
): Promise<Result> {
  const found = await probeVisit(businessId, job.id);
  if (found?.scheduled_date === toDate) {
    // The move is still queued. Sent only once somebody has moved the visit on, it would be reported as a conflict.
    if (wasQueued) await sendQueueFor([job.id]);
    return { is: 'moved', canTellClient: job.status === 'pending' };
  }
  if (found?.scheduled_date !== job.scheduled_date) return { is: 'unknown', wasQueued };
  return wasQueued ? { is: 'queued' } : { is: 'left', reason };
}

const visitOf = ({ job, toDate, sortOrder }: PlannedMove, ownerId: string): MovedVisit => ({
  id: job.id,
  name: job.clientName,
  clientId: job.clientId,
  fromDate: job.scheduled_date!,
  fromSort: job.sort_order,
  told: { confirmation_sent_at: job.confirmation_sent_at, email_status: job.email_status },
  toDate,
  toSort: sortOrder,
  crew: crewOf(job, ownerId),
  canTellClient: false,
  queuedOffline: false,
  seriesChanged: false,
});
