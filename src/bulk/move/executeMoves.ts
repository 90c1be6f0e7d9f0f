import { t } from '@/i18n/messages';
import { crewOf } from '@/jobs/crewOf';
import { emptyOutcome, leftJob } from './outcome';
import { rebuildSeries, type SeriesMove } from './rebuildSeries';
import type { MovedVisit, MoveOutcome, MoveRunOptions, PlannedMove } from './types';
import { writeMoves } from './writeMoves';

/** Moves the visits, then their series. Throws if the call failed and certainly moved nothing. */
export async function executeMoves(
  moves: readonly PlannedMove[],
  { businessId, ownerId, onProgress }: MoveRunOptions,
): Promise<MoveOutcome> {
  const outcome = emptyOutcome();
  const series: SeriesMove[] = [];
  const fates = await writeMoves(businessId, moves);

  for (const move of moves) {
    const { job } = move;
    const fate = fates.get(job.id);
    if (fate === 'moved') {
      const visit = visitOf(move, ownerId);
      outcome.moved.push(visit);
      if (move.scope === 'all_following') series.push({ job, visit });
    } else if (fate === 'stays') {
      outcome.left.push(leftJob(job, t('phase3.bookingChanged')));
    } else {
      outcome.unknown += 1;
      outcome.left.push(leftJob(job, t('phaseM1.unknownState')));
    }
  }
  // Only after all moves: a series that is rebuilt earlier could take along visits that are still to move.
  await rebuildSeries(businessId, series, outcome, onProgress);
  return outcome;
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
  canTellClient: job.status === 'pending',
  seriesChanged: false,
});
