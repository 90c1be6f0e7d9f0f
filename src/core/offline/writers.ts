import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { generateLocalUuid } from '@/core/net';
import { t } from '@/i18n/messages';
import { type CachedClient, type CachedJob, readStoredRows, versionFor, keepRows } from './caches';
import {
  queueActionInLock,
  getQueue,
  withOfflineDataLock,
  type MoveGuard,
  type QueuedAction,
  type TimerGuard,
} from './queue';
import { DONE_REFERS_TO } from './settle';
import type { ReanchorIntent } from './steps';

// These functions store changes that can't be sent now, and throw if the phone can't store them. The cached lists
// usually show a stored change, and the change is sent when there is a network.

type Fields = Record<string, unknown>;
type Change = Pick<QueuedAction, 'entityType' | 'entityId' | 'op' | 'payload'> & Partial<QueuedAction>;
/** The member who made the change. By now, another one may be signed in. */
export type Author = Pick<QueuedAction, 'userId' | 'businessId'>;

export const toAction = (change: Change): QueuedAction => ({
  actionId: generateLocalUuid(),
  createdAt: new Date().toISOString(),
  status: 'queued',
  attempts: 0,
  ...change,
});

const notSaved = () => new Error(t('common.offlineSaveFailed'));

/** Call within `withOfflineDataLock`. */
async function add(change: Change): Promise<void> {
  if (!(await queueActionInLock(toAction(change)))) throw notSaved();
}

const keep = (change: Change): Promise<void> => withOfflineDataLock(() => add(change));

/** `noteId` is the offline note that the booking comes from. */
export const createJobOffline = (job: Partial<CachedJob>, noteId?: string): Promise<CachedJob> =>
  keepNewJob(job, { bushNoteId: noteId });

/**
 * For a booking that was sent and got no answer. The backend may have it, so later changes aren't merged into it: the
 * replay would find the job saved, and drop them.
 */
export const keepUnansweredJob = (
  job: CachedJob,
  origin: Author & Pick<QueuedAction, 'bushNoteId'>,
): Promise<CachedJob> => keepNewJob(job, { ...origin, sentAt: new Date().toISOString() });

async function keepNewJob(job: Partial<CachedJob>, rest: Partial<QueuedAction>): Promise<CachedJob> {
  const now = new Date().toISOString();
  const id = job.id || generateLocalUuid();
  const local = {
    ...job,
    id,
    status: 'pending_sync' as const,
    created_at: now,
    updated_at: now,
    _dirty: true,
  };
  await keep({ entityType: 'JOB', entityId: id, op: 'CREATE', payload: local, ...rest });
  return local;
}

/** The backend's defaults for columns that a booking leaves out. Other columns usually become null. */
const DEFAULTS: Fields = { payment_status: 'unpaid', price: 0 };

/** The job as the backend has it, or will have it once its booking arrives. */
async function findJob(jobs: CachedJob[], id: string, columns: string[]): Promise<CachedJob | undefined> {
  const cached = jobs.find((job) => job.id === id);
  if (cached) return cached;
  const booking = (await getQueue()).find(({ entityId, op }) => entityId === id && op === 'CREATE');
  if (!booking) return undefined;
  const unnamed = columns.map((column) => [column, DEFAULTS[column] ?? null]);
  return { ...Object.fromEntries(unnamed), ...booking.payload, _dirty: false };
}

/**
 * The backend's values of the columns that `patch` changes. If `patch` marks the job as done, the columns in
 * `DONE_REFERS_TO` are included. Undefined if the phone doesn't know the values.
 */
export const valuesBeforePatch = (job: CachedJob | undefined, patch: Fields): Fields | undefined =>
  job && !job._dirty
    ? Object.fromEntries(
        Object.entries(job).filter(
          ([column]) =>
            column in patch ||
            (patch.status === 'completed' && DONE_REFERS_TO.some((place) => place === column)),
        ),
      )
    : undefined;

/** `known` is the `updated_at` that the job had on the member's screen. */
export const updateJobOffline = (
  id: string,
  patch: Partial<CachedJob>,
  known?: string | null,
  reanchor?: ReanchorIntent,
  moveGuard?: MoveGuard,
  timerGuard?: TimerGuard,
): Promise<void> => keepJobUpdate(id, patch, known, { reanchor, moveGuard, timerGuard });

/**
 * Queues a change of a job. If `rest.sentAt` is set, the backend may have the change, so later changes aren't merged
 * into it. `asTapped` is the job as it was when the member made the change, in case the cache no longer has it.
 */
export const keepJobUpdate = (
  id: string,
  patch: Partial<CachedJob>,
  known: string | null | undefined,
  rest: Partial<QueuedAction>,
  asTapped?: CachedJob,
): Promise<void> =>
  withOfflineDataLock(async () => {
    const ownsCache = !rest.userId || rest.userId === getCachedUserId();
    const jobs = ownsCache ? await readStoredRows<CachedJob>('JOB') : [];
    const job = await findJob(asTapped ? [...jobs, asTapped] : jobs, id, Object.keys(patch));
    const change = {
      baseUpdatedAt: versionFor(job, known),
      seen: valuesBeforePatch(job, patch),
      ...rest,
    };
    try {
      await add({ entityType: 'JOB', entityId: id, op: 'UPDATE', payload: patch, ...change });
    } catch (failure) {
      if (!ownsCache) throw failure;
      // The change stays on screen until the job is fetched again, so that the member can try once more.
      await keepRows(
        'JOB',
        jobs.map((job) => (job.id === id ? { ...job, ...patch, _dirty: true } : job)),
      );
      throw failure;
    }
  });

/** `seen` has the values that the job must still have. */
export const deleteJobOffline = (
  id: string,
  { sweepFuture = false, seen }: { sweepFuture?: boolean; seen?: Fields } = {},
  author: Author = {},
): Promise<void> =>
  withOfflineDataLock(async () => {
    const baseUpdatedAt = await storedVersion(id);
    const change = { payload: { sweepFuture }, baseUpdatedAt, seen, ...author };
    await add({ entityType: 'JOB', entityId: id, op: 'DELETE', ...change });
  });

const storedVersion = async (id: string) =>
  (await readStoredRows<CachedJob>('JOB')).find((job) => job.id === id)?.updated_at;

export async function queueSeasonalCompletion(
  id: string,
  completedAt: string,
  author: Author = {},
): Promise<void> {
  const { userId = getCachedUserId(), businessId = getCachedBusinessId() } = author;
  if (!userId || !businessId) throw new Error('seasonal_business_unavailable');
  const payload = { completed_at: completedAt };
  await withOfflineDataLock(async () => {
    const change = { baseUpdatedAt: await storedVersion(id), payload, userId, businessId };
    await add({ entityType: 'JOB', entityId: id, op: 'SEASONAL_COMPLETE', ...change });
  });
}

/**
 * Queues a new client of the business. If `client` has an id, it was sent before but got no answer. The backend may
 * have it, so later changes aren't merged into it.
 */
export async function createClientOffline(
  client: Partial<CachedClient>,
  author: Author = {},
): Promise<CachedClient> {
  const now = new Date().toISOString();
  const id = client.id ?? generateLocalUuid();
  const local = { ...client, id, created_at: now, updated_at: now, _dirty: true };
  const sentAt = client.id && now;
  await keep({ entityType: 'CLIENT', entityId: id, op: 'CREATE', payload: local, sentAt, ...author });
  return local;
}

/**
 * `_restampJobs` sends the new address to the client's open jobs too. `rest.seen` has the values that the user saw in
 * the changed columns. Columns that it lacks overwrite what others have changed since.
 */
export const updateClientOffline = (
  id: string,
  patch: Partial<CachedClient> & { _restampJobs?: boolean },
  known?: string | null,
  rest: Author & Pick<QueuedAction, 'seen'> = {},
): Promise<void> =>
  withOfflineDataLock(async () => {
    const clients = await readStoredRows<CachedClient>('CLIENT');
    const baseUpdatedAt = known ?? clients.find((client) => client.id === id)?.updated_at ?? null;
    await add({ entityType: 'CLIENT', entityId: id, op: 'UPDATE', payload: patch, baseUpdatedAt, ...rest });
  });

/** The crew clock keeps its own copy of the shift, with `cacheLocalTimeEntry`. */
export const clockInOffline = (entry: { id: string } & Record<string, unknown>): Promise<void> =>
  keep({ entityType: 'TIME_ENTRY', entityId: entry.id, op: 'CREATE', payload: entry });

export const clockOutOffline = (
  entryId: string,
  clockOut: string,
  day?: string,
  isGuess = false,
): Promise<void> =>
  keep({
    entityType: 'TIME_ENTRY',
    entityId: entryId,
    op: 'UPDATE',
    payload: { clock_out: clockOut, auto_clock_out: isGuess, ...(day && { scheduled_date: day }) },
  });
