import { type CachedJob, getCachedJobs, withEarlierVersion } from '@/core/offline/caches';
import { hasPatchValues } from '@/core/offline/compare';
import { keepJobUpdate } from '@/core/offline/writers';
import { CLOSED_STATUSES, isOneOf } from '@/core/states';
import { authoredBy, isStillSignedIn, signedInMember } from './member';
import { readStoredJob } from './phoneCopy';
import { noteTap } from './tapJournal';
import type { JobChange, ChangeAuthor, WriteOutcome } from './types';
import { waitingChangesOf } from './waiting';

/** A change, from the moment when it is made until it is sent or queued. */
export interface Tap {
  change: JobChange;
  member: ChangeAuthor;
  /** The phone's copy of the job, read at once: a sign-out can wipe the cache, but the queue needs the version. */
  job: Promise<CachedJob | undefined>;
  /** A request has left, so the backend may have the change. */
  wasSent?: boolean;
  /** The version which that request gives the job. */
  writtenAt?: string;
}

const underWay = new Set<Tap>();

/** Runs the task for the signed-in member. Until it ends, the changes are also noted on the phone. */
export async function withTaps<T>(changes: JobChange[], task: (taps: Tap[]) => Promise<T>): Promise<T> {
  const member = signedInMember();
  const taps = changes.map((change) => ({ change, member, job: readStoredJob(change.id) }));
  const forget = noteTap(changes);
  for (const tap of taps) underWay.add(tap);
  try {
    return await task(taps);
  } finally {
    for (const tap of taps) underWay.delete(tap);
    await forget();
  }
}

/** Gives the saved row to the member's later taps on this job, as they build on it. */
export function passOnToLaterTaps({ member }: Tap, row: CachedJob): void {
  for (const later of underWay) {
    if (later.change.id !== row.id || later.member.userId !== member.userId) continue;
    later.job = later.job.then((job) => withEarlierVersion(job, { ...row, _earlier: job?._earlier }));
  }
}

export const closesJob = ({ patch }: JobChange): boolean => isOneOf(CLOSED_STATUSES, patch.status);

/** Whether the job's status is saved or queued. If queueing failed, it only shows on screen. */
const isSavedOrQueued = async ({ id, _dirty }: CachedJob): Promise<boolean> =>
  !_dirty || (await waitingChangesOf([id])).some(({ payload }) => 'status' in payload);

/**
 * Queues the change, or refuses it if it no longer fits the phone's copy of the job. This is checked here, as the queue
 * doesn't keep these conditions.
 */
export async function keepForLater(tap: Tap): Promise<WriteOutcome> {
  const { change, member, wasSent, writtenAt } = tap;
  const { id, patch, known, seen, whilePending, reanchor, moveGuard, timerGuard } = change;
  if (seen || whilePending || closesJob(change)) {
    const job = isStillSignedIn(member)
      ? (await getCachedJobs()).find((job) => job.id === id)
      : await tap.job;
    if (job?.archived || (job && seen && !hasPatchValues(job, seen))) return 'refused';
    const needsOpen = whilePending || closesJob(change);
    if (job && needsOpen && isOneOf(CLOSED_STATUSES, job.status) && (await isSavedOrQueued(job))) {
      return job.status === patch.status ? 'sent' : 'refused';
    }
  }
  const action = {
    ...authoredBy(member),
    reanchor,
    moveGuard: moveGuard && { ...moveGuard, writtenAt },
    timerGuard,
    sentAt: wasSent ? new Date().toISOString() : undefined,
  };
  await keepJobUpdate(id, patch, known, action, await tap.job);
  return 'queued';
}
