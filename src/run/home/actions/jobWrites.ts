import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { type CachedJob, changeCachedJobs, getCachedJobs, getWaitingJobChanges } from '@/core/offline/caches';
import { syncOfflineActions, whenReplayIdle } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { network } from '@/platform/network';
import type { DayStore } from '../day/dayStore';
import type { HomeJob } from '../types';
import { readJobStates, updateJob } from './actionData';
import { beginTap, queueChanges, queueUnanswered } from './tapJournal';
import type { HomeDay, JobChange } from './types';

// The road of a tap: shown at once, sent after the earlier taps on the same job, and queued when it can't be sent.

/** "refused": somebody else has changed the job, so that the tap no longer fits it. */
export type Written = 'sent' | 'queued' | 'refused';

const CLOSED = ['completed', 'skipped', 'washed_out'];

export const isOnline = async (): Promise<boolean> => isNetReachable(await network.read());

/** Fails only when the queue can't take the change. Its write waits for `after`, however that ends. */
export async function writeJob(
  store: DayStore,
  change: JobChange,
  after?: Promise<unknown>,
): Promise<Written> {
  const isOnlyOnPhone = store.findJob(change.id)?.status === 'pending_sync';
  const tap = beginTap(store, [change]);
  try {
    const written = await inTurn([change.id], async () => {
      await after?.catch(() => {});
      const answer = await send(store, change);
      if (answer === 'sent') return answer;
      if (answer === 'no row' && !isOnlyOnPhone && !change.timerGuard) return findOutWhy(store, change);
      return keepForLater(change, answer === 'no answer');
    });
    if (written === 'refused') tap.withdraw();
    return written;
  } finally {
    tap.settle();
  }
}

async function send(
  store: DayStore,
  change: JobChange,
): Promise<'sent' | 'no row' | 'no answer' | 'not sent'> {
  const { id, patch } = change;
  const businessId = getCachedBusinessId();
  if (!businessId || !(await sendableNow([id])).length) return 'not sent';
  try {
    const row = await updateJob(businessId, change);
    if (!row) return 'no row';
    await patchCachedJobs([{ ...patch, ...row }]);
    // Not the patch again: a later tap may be on screen by now.
    store.setJobs((jobs) => withFields(jobs, [{ id, updated_at: row.updated_at }]));
    return 'sent';
  } catch {
    return 'no answer';
  }
}

/**
 * The replay compares versions alone. So a job that the phone's copy knows to be closed, though the screen didn't
 * at the tap, is not closed a second time.
 */
export async function keepForLater(change: JobChange, wasSent: boolean): Promise<Written> {
  const { status } = change.patch;
  const known = status ? (await getCachedJobs()).find(({ id }) => id === change.id) : undefined;
  if (known?.archived) return 'refused';
  if (known && CLOSED.includes(known.status ?? '')) return known.status === status ? 'sent' : 'refused';
  await (wasSent ? queueUnanswered : queueChanges)([change]);
  return 'queued';
}

/** Whoever has given the job the same status has done what the tap wanted. */
async function findOutWhy(store: DayStore, { id, patch }: JobChange): Promise<Written> {
  const [row] = await takeJobStates(store, [id]);
  return row && row.status === patch.status ? 'sent' : 'refused';
}

/** `writeJob` that tells the user of a refusal. */
export async function changeJob(
  home: HomeDay,
  change: JobChange,
  after?: Promise<unknown>,
): Promise<Written> {
  const written = await writeJob(home.store, change, after);
  if (written === 'refused') {
    toastError(t('phase3.bookingChanged'));
    void home.reload();
  }
  return written;
}

const lastWrites = new Map<string, Promise<unknown>>();

/** Runs the task when the earlier writes of these jobs are sent or queued: else Done could overtake Start. */
export function inTurn<T>(ids: string[], task: () => Promise<T>): Promise<T> {
  const write = Promise.allSettled(ids.flatMap((id) => lastWrites.get(id) ?? [])).then(task);
  for (const id of ids) lastWrites.set(id, write);
  return write.finally(() => {
    for (const id of ids) if (lastWrites.get(id) === write) lastWrites.delete(id);
  });
}

/**
 * Those of the jobs that the backend can be told about now. A write that overtook a queued change of its job would
 * turn that into a conflict, so the queue goes first.
 */
export async function sendableNow(ids: string[]): Promise<string[]> {
  if (!(await isOnline())) return [];
  const waiting = (await getWaitingJobChanges()).filter(({ entityId }) => ids.includes(entityId));
  if (!waiting.length) return ids;
  // A visit booked offline may get another id from the backend, which only the queue would learn.
  const booked = waiting.filter(({ op }) => op === 'CREATE');
  if (!booked.length) await sendQueue();
  const held = new Set([...booked, ...(await getWaitingJobChanges())].map(({ entityId }) => entityId));
  return ids.filter((id) => !held.has(id));
}

/**
 * Before what only the backend does, such as an undo or a payment: a tap that arrived later would undo that, or be
 * dropped over its new version. Answers whether the backend has every tap on these jobs now.
 */
export const sendWaitingTaps = (ids: string[]): Promise<boolean> =>
  inTurn(ids, async () => {
    const isWaiting = async () =>
      (await getWaitingJobChanges()).some(({ entityId }) => ids.includes(entityId));
    if (!(await isWaiting())) return true;
    await sendQueue();
    return !(await isWaiting());
  });

async function sendQueue(): Promise<void> {
  await whenReplayIdle();
  await syncOfflineActions();
}

/** After a write that names no version. A later offline change of these jobs builds on the one that is read. */
export async function takeJobStates(store: DayStore, ids: string[]) {
  const rows = await readJobStates(ids);
  await patchCachedJobs(rows);
  const versions = rows.map(({ id, updated_at }) => ({ id, updated_at }));
  store.setJobs((jobs) => withFields(jobs, versions));
  return rows;
}

export const patchCachedJobs = (patches: CachedJob[]): Promise<void> =>
  changeCachedJobs((jobs) => withFields(jobs, patches)).catch(() => {});

function withFields<Job extends CachedJob | HomeJob>(
  jobs: Job[],
  patches: (Partial<Job> & { id: string })[],
): Job[] {
  const byId = new Map(patches.map((patch) => [patch.id, patch]));
  return jobs.map((job) => (byId.has(job.id) ? { ...job, ...byId.get(job.id) } : job));
}
