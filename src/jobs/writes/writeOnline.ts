import type { Database, Row } from '@/core/database';
import { dataOf, isOfflineFailure, withTimeout } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import type { JobUpdate } from '../job';
import { isStillSignedIn, senderFor, signedInMember } from './member';
import { cacheRows, idsOf } from './phoneCopy';
import { afterEarlierWrites, isOnline, sendWaiting } from './turns';
import type { ChangeAuthor, WhichJobs } from './types';
import { jobsUpdate, type AddConditions, fetchJobRows } from './writeData';

// Writes that are never queued. writeJob.ts says which one to use when.

const WRITE_MS = 10_000;

/** The write was not even tried. It counts as a missing network for `isOfflineFailure` and `humanizeDbError`. */
export class NotSentError extends Error {
  constructor() {
    super('Network request failed');
  }
}

/** Sends the waiting changes of these jobs. Returns false if something still waits. */
export async function sendWaitingTaps(which: WhichJobs): Promise<boolean> {
  const ids = await idsOf(which);
  return afterEarlierWrites(ids, async () => !(await sendWaiting(ids)).length);
}

async function afterWaitingChanges<T>(
  which: WhichJobs,
  write: (member: ChangeAuthor, ids: string[]) => Promise<T>,
): Promise<T> {
  const member = signedInMember();
  // If `which` is a list, there must be no `await` before `afterEarlierWrites`. Otherwise the user's next change could
  // overtake this one.
  const ids = Array.isArray(which) ? which : await idsOf(which);
  return afterEarlierWrites(ids, async () => {
    const isReady = (await isOnline()) && !(await sendWaiting(ids)).length && isStillSignedIn(member);
    if (!isReady) throw new NotSentError();
    try {
      return await write(member, ids);
    } catch (failure) {
      // The write may have arrived, so the jobs are read again. Their next writes wait for that, but the caller
      // doesn't.
      if (isOfflineFailure(failure)) void afterEarlierWrites(ids, () => refresh(ids, member, false));
      throw failure;
    }
  });
}

const refresh = async (ids: string[], member: ChangeAuthor, isOwn: boolean): Promise<void> =>
  cacheRows(await fetchJobRows(ids), { member, isOwn });

/**
 * Runs a call that changes these jobs on the backend, and then reads the jobs again. Throws `NotSentError` without a
 * network, and if changes of the jobs still wait. `isWritten` returns false for an answer that is a refusal.
 */
export const writeJobsOnline = <T>(
  which: WhichJobs,
  write: () => Promise<T>,
  isWritten: (answer: T) => boolean = () => true,
): Promise<T> =>
  afterWaitingChanges(which, async (member, ids) => {
    const answer = await write();
    if (isWritten(answer)) await refresh(ids, member, true);
    return answer;
  });

/** `writeJobsOnline` for a call that returns the changed jobs. */
export const changeJobsOnline = (which: WhichJobs, change: () => Promise<Row<'jobs'>[]>) =>
  afterWaitingChanges(which, async (member) => {
    const rows = await withAuthRetry(change);
    await cacheRows(rows, { member, isOwn: true });
    return rows;
  });

/**
 * Updates the jobs that match `narrow`, and are in `which` if that is a list. Returns the changed rows. Throws like
 * `writeJobsOnline`.
 */
export const updateJobsOnline = (which: WhichJobs, patch: JobUpdate, narrow: AddConditions, ms = WRITE_MS) =>
  changeJobsOnline(which, () => {
    const update = Array.isArray(which) ? jobsUpdate(patch).in('id', which) : jobsUpdate(patch);
    return dataOf(narrow(update).select(), ms);
  });

type NewJob = Database['public']['Tables']['jobs']['Insert'] & { id: string };

/** Also adds the job to the phone's copy, so that it shows even if the signal is lost before the next load. */
export function insertJobOnline(job: NewJob, ms = WRITE_MS) {
  const member = signedInMember();
  return afterEarlierWrites([job.id], async () => {
    const row = await withAuthRetry(async () => {
      const { client, ask } = await senderFor(member);
      return withTimeout(ask(client.from('jobs').insert(job).select().single()), ms);
    });
    await cacheRows([row], { member, isOwn: true, orElse: row });
    return row;
  });
}
