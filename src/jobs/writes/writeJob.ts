// Every write of a job goes through this folder. It is sent after that job's earlier writes and waiting changes,
// and the row that comes back goes into the phone's copy. So a member's own change is never a conflict.
//
//   writeJob          one job's columns, and the change may wait on the phone (Done, a skip, a move)
//   writeEdit         the same for what a member has typed (a note, a price): they choose if others changed it too
//   writeJobsAtOnce   the same for many jobs, in one request
//   queueJobChange    a change that is only to be queued
// and in writeOnline.ts, for what must reach the backend now or fail:
//   updateJobsOnline  a guarded or filtered update of one or many jobs (link an invoice, reopen)
//   changeJobsOnline  an RPC function that returns the changed jobs
//   writeJobsOnline   any other call that changes jobs: an RPC function, a charge, an invoice that its visits follow
//   sendWaitingTaps   no write: sends what waits, before a flow that reads the job or asks the user
//   insertJobOnline   a new job
//
// Never call one of them inside another for the same job: it would wait for itself. A day's order gives no job a
// new version, so `saveDayOrder` needs none of this.

import { withTimeout } from '@/core/net';
import { versionFor } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import { completeChangedJob } from '@/core/offline/changedJob';
import type { Sender } from '@/core/offline/sender';
import { withAuthRetry } from '@/core/session';
import { tellOfVoidedInvoices } from '@/core/voidedInvoices';
import { nextVersion } from '../job';
import { isSignedIn, senderFor } from './member';
import { cacheRows, patchCachedJobs, readStoredJob } from './phoneCopy';
import { closesJob, keepForLater, passOnToLaterTaps, type Tap, withTaps } from './tap';
import { afterEarlierWrites, jobsToSendNow } from './turns';
import type { JobChange, WriteOutcome } from './types';
import { guardedUpdate, type AddConditions, readJobRows } from './writeData';

const WRITE_MS = 15_000;
const TIMER_STEP_MS = 10_000;

export interface WriteOptions {
  /** Further conditions that the row must meet, or the change is "refused". */
  onlyIf?: AddConditions;
  /**
   * Runs right before the write, with the job's version that the change builds on. If it throws, nothing is written.
   */
  check?: (version: string | null) => Promise<unknown>;
  /** The write waits for this, however it ends. */
  after?: Promise<unknown>;
  /** Queues the change even if the backend answers with an error, which is thrown by default. */
  keepsAnyFailure?: boolean;
  ms?: number;
}

/** Sends the change, or queues it when the backend can't be reached. Throws when the phone can't keep it either. */
export const writeJob = (change: JobChange, options: WriteOptions = {}): Promise<WriteOutcome> =>
  withTaps([change], ([tap]) =>
    afterEarlierWrites([change.id], async () => {
      await options.after?.catch(() => {});
      return sendOrKeep(tap!, options);
    }),
  );

async function sendOrKeep(tap: Tap, options: WriteOptions): Promise<WriteOutcome> {
  const { change, member } = tap;
  const { id, known, timerGuard } = change;
  const isSendable = isSignedIn(member) && (await jobsToSendNow([id])).length > 0;
  // Sending the queue takes time, in which the member may have signed out.
  if (!isSendable || !isSignedIn(member)) return keepForLater(tap);
  let row;
  try {
    row = await withAuthRetry(() => send(tap, options));
  } catch (failure) {
    if (options.keepsAnyFailure || canWait(failure) || !isSignedIn(member)) return keepForLater(tap);
    throw failure;
  }
  if (row) {
    if (change.patch.status === 'skipped') tellOfVoidedInvoices(Number(row.has_voided_invoice));
    passOnToLaterTaps(tap, row);
    await cacheRows([row], { member, isOwn: true, orElse: known ? { id, updated_at: known } : undefined });
    return 'sent';
  }
  // The step that this timer step builds on may still be on its way.
  return timerGuard ? keepForLater({ ...tap, wasSent: false }) : findOutWhy(tap);
}

/** Returns the changed row; nothing when the job is gone, or no longer fits the change. */
async function send(tap: Tap, { onlyIf = (update) => update, check, ms }: WriteOptions) {
  const { change, member } = tap;
  const isDone = change.patch.status === 'completed';
  const known = change.known ?? (await tap.job)?.updated_at;
  let version = known ? versionFor(await readStoredJob(change.id), known) : null;
  await check?.(version);
  const sender = await senderFor(member);
  const limit = ms ?? (change.timerGuard ? TIMER_STEP_MS : WRITE_MS);
  const ask: Sender['ask'] = (request) => withTimeout(sender.ask(request), limit);
  let { patch } = change;
  if (change.moveGuard) {
    if (!version) return undefined;
    // If the answer gets lost, the replay recognises the move by this version.
    tap.writtenAt = nextVersion(version);
    patch = { ...patch, updated_at: tap.writtenAt };
  }
  tap.wasSent = true;
  for (;;) {
    let update = onlyIf(guardedUpdate(sender, { ...change, patch }));
    // If the update arrives late, after the app has given up on it, it must not undo the member's next change.
    if (version && !change.timerGuard) update = update.eq('updated_at', version);
    const [row] = await ask(update.select());
    // A `seen` with a version comes from `writeEdit`, which lets the member choose.
    if (row || !version || change.moveGuard || change.timerGuard || change.seen?.updated_at) return row;
    // The patch of a Done holds nothing but its status and times.
    if (isDone) return withTimeout(completeChangedJob(sender, change.id, version, change.patch), limit);
    // Others have changed the job. Send the patch again: it overwrites only its own columns.
    const stored = await ask(
      sender.client.from('jobs').select('updated_at').eq('id', change.id).maybeSingle(),
    );
    if (!stored || stored.updated_at === version) return undefined;
    version = stored.updated_at;
  }
}

/** If somebody else has closed the job in the same way, the tap counts as sent. */
async function findOutWhy({ change, member }: Tap): Promise<WriteOutcome> {
  if (!closesJob(change)) return 'refused';
  const [row] = await readJobRows([change.id]);
  if (row) await cacheRows([row], { member, isOwn: false });
  return row && !row.archived && row.status === change.patch.status ? 'sent' : 'refused';
}

/**
 * Sends many changes in one request. `sendAll` gets those that can be sent now. The others are queued, or all if it
 * throws. Returns the ids of the queued jobs.
 */
export const writeJobsAtOnce = (
  changes: JobChange[],
  sendAll: (sendable: JobChange[], sender: Sender) => Promise<unknown>,
  ms = WRITE_MS,
): Promise<string[]> =>
  withTaps(changes, (taps) =>
    afterEarlierWrites(idsOf(taps), async () => {
      const member = taps[0]?.member;
      const ids = member && isSignedIn(member) ? await jobsToSendNow(idsOf(taps)) : [];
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
      // In case the rows can't be read.
      await patchCachedJobs(sent.map(({ id, patch }) => ({ ...patch, id })));
      await cacheRows(await readJobRows(ids), { member, isOwn: true });
      return queued;
    }),
  );

async function keepAll(taps: Tap[]): Promise<string[]> {
  const queued = [];
  for (const tap of taps) if ((await keepForLater(tap)) === 'queued') queued.push(tap);
  return idsOf(queued);
}

const idsOf = (taps: Tap[]): string[] => taps.map(({ change }) => change.id);

/** Queues the change behind the job's earlier writes, without trying to send it. */
export const queueJobChange = (change: JobChange): Promise<WriteOutcome> =>
  withTaps([change], ([tap]) => afterEarlierWrites([change.id], () => keepForLater(tap!)));
