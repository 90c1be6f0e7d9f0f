// Writes of a job go through this folder. They are sent after that job's earlier writes and waiting changes, and
// the row that comes back goes into the phone's copy. So a member's own change is no conflict.
//
//   writeJob          one job's columns, and the change may wait on the phone (Done, a skip, a move)
//   writeEdit         the same for typed values: if others changed a note or price too, the member chooses one
//   writeJobsAtOnce   the same for many jobs at once
//   queueJobChange    a change that is only to be queued
// and in writeOnline.ts, for what must reach the backend now or fail:
//   updateJobsOnline  a guarded or filtered update of one or many jobs (link an invoice, reopen)
//   changeJobsOnline  an RPC function that returns the changed jobs
//   writeJobsOnline   any other call that changes jobs: an RPC function, a charge, an invoice whose jobs change with it
//   sendWaitingTaps   no write: sends what waits, before a flow that reads the job or asks the user
//   insertJobOnline   a new job
//
// Never call one of them inside another for the same job: it would wait for itself. `saveDayOrder` needs none
// of this, as the order of a day's jobs doesn't change their versions.

import { withTimeout } from '@/core/net';
import { versionFor } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import type { Sender, Sent } from '@/core/offline/sender';
import { sendUpdate } from '@/core/offline/sendUpdate';
import { toAction } from '@/core/offline/writers';
import { withAuthRetry } from '@/core/session';
import { nextVersion } from '../job';
import { isSeriesBehind } from '../series/reanchor';
import { isStillSignedIn, senderFor } from './member';
import { cacheRows, patchCachedJobs, readStoredJob } from './phoneCopy';
import { closesJob, keepForLater, passOnToLaterTaps, type Tap, withTaps } from './tap';
import { afterEarlierWrites, jobsToSendNow } from './turns';
import type { JobChange, WriteOutcome } from './types';
import { type AddConditions, conditionsOf, fetchJobRows } from './writeData';

const WRITE_MS = 15_000;
const TIMER_STEP_MS = 10_000;

export interface WriteOptions {
  /**
   * Conditions that the job must meet, or the change isn't saved. They are ignored if the change is queued, and may be
   * ignored if it marks the job as done.
   */
  onlyIf?: AddConditions;
  /**
   * Runs right before the write, with the job's version that the change builds on. If it throws, nothing is sent now.
   */
  check?: (version: string | null) => Promise<unknown>;
  /** The write begins once this promise has succeeded or failed. */
  after?: Promise<unknown>;
  /** Queues the change even if the backend answers with an error, which is thrown by default. */
  keepsAnyFailure?: boolean;
  ms?: number;
}

/**
 * Sends the change, or queues it when the backend can't be reached. May throw if the backend answers with an error, or
 * if the phone can't keep the change.
 */
export const writeJob = (change: JobChange, options: WriteOptions = {}): Promise<WriteOutcome> =>
  withTaps([change], ([tap]) =>
    afterEarlierWrites([change.id], async () => {
      await options.after?.catch(() => {});
      return sendOrKeep(tap!, options);
    }),
  );

async function sendOrKeep(tap: Tap, options: WriteOptions): Promise<WriteOutcome> {
  const { change, member } = tap;
  const { id, patch, known, seen, moveGuard, timerGuard } = change;
  const columns = Object.keys(patch);
  // If a change of the series must first be copied to this visit, this change is queued: only the replay of the queue
  // knows that the copied values aren't somebody else's change.
  if ((seen || moveGuard) && (await isSeriesBehind(id, columns))) return keepForLater(tap);
  const isSendable = isStillSignedIn(member) && (await jobsToSendNow([id], columns)).length > 0;
  // Sending the queue takes time, in which the member may have signed out.
  if (!isSendable || !isStillSignedIn(member)) return keepForLater(tap);
  let sent;
  try {
    sent = await withAuthRetry(() => send(tap, options));
  } catch (failure) {
    if (options.keepsAnyFailure || canWait(failure) || !isStillSignedIn(member)) return keepForLater(tap);
    throw failure;
  }
  const row = sent.row && { ...sent.row, id };
  if (row && sent.result === 'saved') {
    passOnToLaterTaps(tap, row);
    await cacheRows([row], { member, isOwn: true, orElse: known ? { id, updated_at: known } : undefined });
    return 'sent';
  }
  // The job wasn't as the timer expects it. Perhaps an earlier start or stop hasn't arrived yet, so this change is
  // queued to be sent again later.
  if (timerGuard) return keepForLater({ ...tap, wasSent: false });
  if (row) await cacheRows([row], { member, isOwn: false });
  // If somebody else has closed the job in the same way, the tap counts as sent.
  const isClosedAlike = closesJob(change) && row?.status === patch.status && !row?.archived;
  return isClosedAlike ? 'sent' : 'refused';
}

async function send(tap: Tap, { onlyIf = (update) => update, check, ms }: WriteOptions): Promise<Sent> {
  const { change, member } = tap;
  const { id, patch, seen, moveGuard, timerGuard } = change;
  const known = change.known ?? (await tap.job)?.updated_at;
  const version = known ? versionFor(await readStoredJob(id), known) : null;
  await check?.(version);
  const sender = await senderFor(member);
  const limit = ms ?? (timerGuard ? TIMER_STEP_MS : WRITE_MS);
  const ask: Sender['ask'] = (request) => withTimeout(sender.ask(request), limit);
  if (moveGuard) {
    if (!version) return { result: 'conflict' };
    // If the answer gets lost, the replay recognises the move by this version.
    tap.writtenAt = nextVersion(version);
  }
  const payload = { ...patch, ...(moveGuard && { updated_at: tap.writtenAt }) };
  tap.wasSent = true;
  return sendUpdate(
    {
      ...toAction({ entityType: 'JOB', entityId: id, op: 'UPDATE', payload }),
      baseUpdatedAt: version,
      timerGuard,
      onlyIf: (update) => onlyIf(conditionsOf(change)(update)),
      // With `wins`, a change overwrites its columns even if others have changed the job. If `seen` has a version,
      // `writeEdit` lets the member choose whose values to keep.
      wins: !moveGuard && !seen?.updated_at,
    },
    { ...sender, ask },
  );
}

/**
 * Sends many changes at once. `sendAll` gets the changes that can be sent now. The others are queued. If `sendAll`
 * throws, all changes are queued. Returns the ids of the queued jobs.
 */
export const writeJobsAtOnce = (
  changes: JobChange[],
  sendAll: (sendable: JobChange[], sender: Sender) => Promise<unknown>,
  ms = WRITE_MS,
): Promise<string[]> =>
  withTaps(changes, (taps) =>
    afterEarlierWrites(idsOf(taps), async () => {
      const member = taps[0]?.member;
      const columns = changes.flatMap(({ patch }) => Object.keys(patch));
      const ids = member && isStillSignedIn(member) ? await jobsToSendNow(idsOf(taps), columns) : [];
      const sendable = taps.filter(({ change }) => ids.includes(change.id));
      const queued = await keepAll(taps.filter((tap) => !sendable.includes(tap)));
      if (!member || !sendable.length) return queued;
      const sent = sendable.map(({ change }) => change);
      try {
        await withAuthRetry(async () => {
          const sender = await senderFor(member);
          for (const tap of sendable) tap.wasSent = true;
          await withTimeout(sendAll(sent, sender), ms);
        });
      } catch {
        return [...queued, ...(await keepAll(sendable))];
      }
      // In case `fetchJobRows` fails.
      await patchCachedJobs(sent.map(({ id, patch }) => ({ ...patch, id })));
      await cacheRows(await fetchJobRows(ids), { member, isOwn: true });
      return queued;
    }),
  );

async function keepAll(taps: Tap[]): Promise<string[]> {
  const queued = [];
  for (const tap of taps) if ((await keepForLater(tap)) === 'queued') queued.push(tap);
  return idsOf(queued);
}

const idsOf = (taps: Tap[]): string[] => taps.map(({ change }) => change.id);

export const queueJobChange = (change: JobChange): Promise<WriteOutcome> =>
  withTaps([change], ([tap]) => afterEarlierWrites([change.id], () => keepForLater(tap!)));
