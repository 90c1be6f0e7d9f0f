import { humanizeDbError } from '@/core/dbErrors';
import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { moveJob } from '@/jobs/series/moveJob';
import { sendQueueFor } from '@/jobs/writes/waiting';
import { loadJobsByIds } from './moveData';
import { notifyMovedCrew } from './notifyMovedCrew';
import { refusalText } from './outcome';
import type { MovedVisit, MoveUndoResult } from './types';

/**
 * Puts the visits back, the last one first. After a failed write the rest stay where they are, and are in neither
 * list. Throws when the jobs can't be loaded.
 */
export async function undoMoves(
  businessId: string,
  ownerId: string,
  moved: readonly MovedVisit[],
): Promise<MoveUndoResult> {
  const ids = moved.map(({ id }) => id);
  // Changes may still wait on the phone, such as a move whose answer was lost. The jobs are read as those leave them.
  await sendQueueFor(ids);
  const jobs = new Map((await loadJobsByIds(businessId, ids)).map((job) => [job.id, job]));

  const { restored, left }: MoveUndoResult = { restored: [], left: [] };
  let isCrewOutOfReach = false;
  for (const visit of [...moved].reverse()) {
    const job = jobs.get(visit.id);
    let refusal: Refusal | null = { reason: t('phase3.bookingChanged') };
    // On a weak signal each further try could take half a minute.
    if (isCrewOutOfReach && visit.crew.length) refusal = { reason: t('phase3.crewMoveOnlineRequired') };
    else if (job && isAsMoved(job, visit)) refusal = await moveBack(job, visit, { businessId, ownerId });

    if (refusal) left.push({ id: visit.id, name: visit.name, reason: refusal.reason });
    else restored.push(visit);
    if (refusal?.stops) break;
    isCrewOutOfReach ||= refusal?.reason === t('phase3.crewMoveOnlineRequired');
  }
  notifyMovedCrew(restored);
  return { restored, left };
}

interface Refusal {
  reason: string;
  /** The backend could not be reached, or failed. */
  stops?: boolean;
}

const isAsMoved = (job: Job, { toDate, toSort }: MovedVisit): boolean =>
  !job.archived && job.status === 'pending' && job.scheduled_date === toDate && job.sort_order === toSort;

/** Returns null once the backend has the visit on its old day. */
async function moveBack(
  job: Job,
  { fromDate, fromSort, told }: MovedVisit,
  who: { businessId: string; ownerId: string },
): Promise<Refusal | null> {
  try {
    // The visit has the fate of its old day's notice again, unless the client was sent one of the new day since.
    const updates = { sort_order: fromSort, ...(!job.confirmation_sent_at && told) };
    const result = await moveJob({ ...who, job, toDate: fromDate, scope: 'this_one', quiet: true, updates });
    if (result.queuedOffline) return { reason: t('phaseM1.queuedOffline'), stops: true };
    return result.dateSaved ? null : { reason: refusalText(result.refusedReason) };
  } catch (failure) {
    return { reason: humanizeDbError(failure, t('calendar.undoFailed')), stops: true };
  }
}
