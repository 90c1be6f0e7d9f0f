import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { sendQueueFor } from '@/jobs/writes/waiting';
import { loadJobsByIds } from './moveData';
import { notifyMovedCrew } from './notifyMovedCrew';
import type { MovedVisit, MoveUndoResult } from './types';
import { writeMoves } from './writeMoves';

/** Puts back the open visits that nobody has moved since. Throws if the call failed and no visit went back. */
export async function undoMoves(businessId: string, moved: readonly MovedVisit[]): Promise<MoveUndoResult> {
  const ids = moved.map(({ id }) => id);
  // The changes that wait on the phone are sent first, or the jobs would be read without them.
  await sendQueueFor(ids);
  const jobs = new Map((await loadJobsByIds(businessId, ids)).map((job) => [job.id, job]));
  const moves = moved.flatMap((visit) => {
    const job = jobs.get(visit.id);
    if (!job || !isAsMoved(job, visit)) return [];
    // `told` restores the note that the client got an e-mail about the old day. It is left out if the client has got
    // one about the new day since.
    const told = job.confirmation_sent_at ? undefined : visit.told;
    return { job, toDate: visit.fromDate, sortOrder: visit.fromSort, told };
  });
  const fates = await writeMoves(businessId, moves);

  const restored = moved.filter(({ id }) => fates.get(id) === 'moved');
  const left = moved
    .filter((visit) => !restored.includes(visit))
    .map(({ id, name }) => {
      const isInDoubt = !fates.has(id) && moves.some(({ job }) => job.id === id);
      return { id, name, reason: t(isInDoubt ? 'phaseM1.unknownState' : 'phase3.bookingChanged') };
    });
  notifyMovedCrew(restored);
  return { restored, left };
}

const isAsMoved = (job: Job, { toDate, toSort }: MovedVisit): boolean =>
  !job.archived && job.status === 'pending' && job.scheduled_date === toDate && job.sort_order === toSort;
