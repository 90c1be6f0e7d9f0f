import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import type { Database } from '@/core/database';
import { currentBusinessId, getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import type { ShownStatus } from '@/core/states';
import type { Job, ShownClient } from '@/jobs/job';
import { storage } from '@/platform/storage';
import { realAddress, realClientName } from '../placeholders';
import { getQueue, withOfflineDataLock, marksDone, type QueuedAction } from './queue';
import { readCopy } from './readCopy';
import { RESTAMP_JOBS_FLAG } from './shapes';

// What the screens show without a network. The phone keeps the rows as the backend last sent them. The member's waiting
// changes are only in the queue, and are merged into the rows at each read. So a change is stored in one step: if the
// app is killed, the change is kept whole or not at all.

type Tables = Database['public']['Tables'];

interface LocalMarks {
  /** A change of this row waits to be sent. */
  _dirty?: boolean;
  /** Versions of the row that this phone's own changes have replaced. */
  _earlier?: string[];
}
/** A job's row, as far as the phone has it. */
export type CachedJob = Partial<Omit<Tables['jobs']['Row'], 'status'>> &
  LocalMarks & { id: string; status?: ShownStatus };
export type CachedClient = Partial<Tables['clients']['Row']> & LocalMarks & { id: string };

const KEYS = { JOB: 'tavrel_jobs_cache', CLIENT: 'tavrel_clients_cache' };
type Kind = keyof typeof KEYS;

/** Returns the rows without the waiting changes. */
export async function readStoredRows<Row extends CachedJob | CachedClient>(kind: Kind): Promise<Row[]> {
  try {
    const rows: unknown = JSON.parse((await storage.get(KEYS[kind])) ?? '[]');
    if (!Array.isArray(rows)) return [];
    // Earlier versions of the app stored jobs as screens show them.
    return rows.map((row) => ('clientName' in row ? toRow(row) : row));
  } catch {
    return [];
  }
}

/** The opposite of `formatJobFromDB`. */
export function toRow({ clientId, clientName, address, phone, email, preferWhatsApp, ...job }: Job) {
  const { lat, lng, property_id, client_instructions: notes } = job;
  return {
    ...job,
    created_at: job.created_at ?? undefined,
    updated_at: job.updated_at ?? undefined,
    client_id: clientId,
    location_address: property_id && address,
    clients: {
      id: clientId ?? undefined,
      name: realClientName(clientName) ?? undefined,
      address_text: realAddress(address),
      phone,
      email,
      lat,
      lng,
      use_whatsapp: preferWhatsApp,
      notes,
    } satisfies Record<keyof ShownClient, unknown>,
  };
}

/** Call within `withOfflineDataLock`. */
export async function keepRows(kind: Kind, rows: (CachedJob | CachedClient)[]): Promise<void> {
  try {
    await storage.set(KEYS[kind], JSON.stringify(rows));
  } catch (failure) {
    console.error(`Storing ${KEYS[kind]} failed:`, failure);
  }
}

const isOwn = ({ userId, businessId }: QueuedAction): boolean =>
  userId === getCachedUserId() && (!businessId || businessId === (getCachedBusinessId() ?? userId));

/**
 * The signed-in member's waiting changes, and new rows that the backend has refused: the lists go on showing these, so
 * that they aren't forgotten.
 */
const waitingChanges = (queue: QueuedAction[], kind: Kind): QueuedAction[] =>
  queue.filter(
    (action) =>
      action.entityType === kind && isOwn(action) && (action.status === 'queued' || action.op === 'CREATE'),
  );

export const getWaitingJobChanges = async (): Promise<QueuedAction[]> =>
  waitingChanges(await getQueue(), 'JOB');

/** These jobs with the waiting changes. New bookings that still wait aren't added. */
export const withJobChanges = <Job extends CachedJob>(jobs: Job[], changes: QueuedAction[]): Job[] =>
  withChanges(
    jobs,
    changes.filter(({ op }) => op !== 'CREATE'),
  );

/** By client id, the member's edits that wait to be sent. Leaves out edits that the backend has refused before. */
export async function getWaitingClientEdits(): Promise<Map<string, Partial<CachedClient>>> {
  const edits = new Map<string, Partial<CachedClient>>();
  for (const { entityId, op, payload, attempts } of waitingChanges(await getQueue(), 'CLIENT'))
    if (op === 'UPDATE' && !attempts) edits.set(entityId, { ...edits.get(entityId), ...payload });
  return edits;
}

export const getWaitingClockChanges = async (): Promise<QueuedAction[]> =>
  (await getQueue()).filter(
    (action) => action.entityType === 'TIME_ENTRY' && isOwn(action) && action.status === 'queued',
  );

function withChanges<Row extends { id: string }>(rows: Row[], changes: QueuedAction[]): Row[] {
  const shown = new Map(rows.map((row) => [row.id, row]));
  for (const { entityId, op, payload } of changes) {
    const row = shown.get(entityId);
    const { [RESTAMP_JOBS_FLAG]: _flag, ...fields } = payload;
    if (op === 'CREATE') shown.set(entityId, row ?? (fields as unknown as Row));
    if (op === 'UPDATE' && row) shown.set(entityId, { ...row, ...fields, _dirty: true });
    if (op === 'DELETE') shown.delete(entityId);
  }
  return [...shown.values()];
}

async function getCached<Row extends CachedJob | CachedClient>(kind: Kind): Promise<Row[]> {
  // Read the queue before the rows. A sent change is first written to the rows, and then leaves the queue. In the other
  // order, both reads could miss it.
  const queue = await getQueue();
  return withChanges(await readStoredRows<Row>(kind), waitingChanges(queue, kind));
}

/** The cached jobs, including the member's changes that still wait to be sent. */
export const getCachedJobs = (): Promise<CachedJob[]> => getCached('JOB');
export const getCachedClients = (): Promise<CachedClient[]> => getCached('CLIENT');

/** Stores a list of `getCachedJobs` or `getCachedClients`. Rows with waiting changes stay as the backend sent them. */
const replaceCached = (kind: Kind, next: (CachedJob | CachedClient)[]): Promise<void> =>
  withOfflineDataLock(async () => {
    const changed = new Set(waitingChanges(await getQueue(), kind).map(({ entityId }) => entityId));
    const rows = new Map((await readStoredRows(kind)).map((row) => [row.id, row]));
    await keepRows(
      kind,
      next.flatMap((row) => (changed.has(row.id) ? (rows.get(row.id) ?? []) : row)),
    );
  });

export const cacheJobs = (jobs: CachedJob[]): Promise<void> => replaceCached('JOB', jobs);
export const cacheClients = (clients: CachedClient[]): Promise<void> => replaceCached('CLIENT', clients);

/** Changes the cached jobs. New bookings that still wait aren't in `jobs`. */
export const changeCachedJobs = (change: (jobs: CachedJob[]) => CachedJob[]): Promise<void> =>
  withOfflineDataLock(async () => {
    const before = await readStoredRows<CachedJob>('JOB');
    const known = new Map(before.map((job) => [job.id, job]));
    await keepRows(
      'JOB',
      change(before).map((job) => withEarlierVersion(known.get(job.id), job)),
    );
  });

/** The row after this phone's own change. It remembers the version of `old`: see `versionFor`. */
export function withEarlierVersion<Row extends CachedJob | CachedClient>(
  old: Row | undefined,
  row: Row,
): Row {
  if (!old?.updated_at || old.updated_at === row.updated_at) return row;
  return { ...row, _earlier: [...(old._earlier ?? []), old.updated_at] };
}

/**
 * Returns the job's version to send with a change: usually `known`, the version on the screen. If this phone has
 * changed the job since, `known` would cause a conflict, so the cached job's version is returned instead.
 */
export function versionFor(job: CachedJob | undefined, known?: string | null): string | null {
  // The backend writes "+00:00": what ends in "Z" is a time by the phone's clock.
  if (known && !known.endsWith('Z') && !job?._earlier?.includes(known)) return known;
  return job?.updated_at ?? known ?? null;
}

/** What a fetch asked for: the first and the last day and, with `covers`, only some jobs of these days. */
export interface FetchedWindow {
  start: string;
  end: string;
  covers?: (job: CachedJob) => boolean;
}

/**
 * Caches the fetched jobs and returns them with the member's waiting changes. `epoch` is `getDataCacheEpoch` from
 * before the fetch.
 */
export const mergeServerJobs = <Job extends CachedJob>(
  fetched: Job[],
  window?: FetchedWindow,
  epoch = cacheEpoch,
): Promise<Job[]> =>
  withOfflineDataLock(async () => {
    if (epoch !== cacheEpoch) return fetched;
    const changes = waitingChanges(await getQueue(), 'JOB');
    const cached = await readStoredRows<Job>('JOB');
    const known = new Map(cached.map((job) => [job.id, job]));
    const newest = fetched.map((job) => newer(known.get(job.id), job));

    // Drop jobs with waiting changes if the fetch should have returned them but didn't. But keep those that the member
    // has moved or marked as done, as they may still exist, with another day or worker.
    const changed = new Set(changes.map(({ entityId }) => entityId));
    const staying = new Set(
      changes.flatMap((change) =>
        'scheduled_date' in change.payload || marksDone(change) ? change.entityId : [],
      ),
    );
    const found = new Set(fetched.map(({ id }) => id));
    const others = cached.filter(
      (job) =>
        changed.has(job.id) &&
        !found.has(job.id) &&
        !job.archived &&
        (staying.has(job.id) || !window || !isCovered(job, window)),
    );

    const jobs = [...newest, ...others];
    // A fetch of one member's jobs, or of a far month, must not remove other jobs around today from the phone.
    const listed = new Set(jobs.map(({ id }) => id));
    const spared = cached.filter((job) => window && !listed.has(job.id) && !isCovered(job, window));
    await keepRows('JOB', nearestDays([...jobs, ...spared.filter(isNearToday())], changed, window));
    return withChanges(jobs, changes);
  });

const KEPT_DAYS = 14;

function isNearToday(): (job: CachedJob) => boolean {
  const today = getBusinessToday();
  const start = getBusinessDateOffset(today, -KEPT_DAYS);
  const end = getBusinessDateOffset(today, KEPT_DAYS);
  return (job) => isCovered(job, { start, end });
}

/** Each tap writes all cached jobs again, which takes a phone about a second for 10,000. */
const MOST_KEPT = 3000;

/**
 * For a large business, keeps only the days nearest to today and to the middle of `window`, which is about the day on
 * screen. Jobs with waiting changes or a running timer always stay.
 */
function nearestDays(jobs: CachedJob[], changed: ReadonlySet<string>, window?: FetchedWindow): CachedJob[] {
  if (jobs.length <= MOST_KEPT) return jobs;
  const centres = [Date.parse(getBusinessToday())];
  if (window) centres.push((Date.parse(window.start) + Date.parse(window.end)) / 2);
  const distances = jobs.map(({ id, scheduled_date, started_at, completed_at }) => {
    if (changed.has(id) || (started_at && !completed_at)) return 0;
    const day = scheduled_date ? Date.parse(scheduled_date) : Infinity;
    return Math.min(...centres.map((centre) => Math.abs(day - centre)));
  });
  const tooFar = [...distances].sort((a, b) => a - b)[MOST_KEPT]!;
  return jobs.filter((_, index) => !distances[index] || distances[index] < tooFar);
}

/** A fetch may have begun before the phone's own change arrived. */
function newer<Job extends CachedJob>(cached: Job | undefined, fetched: Job): Job {
  if (!cached) return fetched;
  // Another screen may have read more columns.
  if (cached.updated_at === fetched.updated_at) return { ...cached, _dirty: undefined, ...fetched };
  const isNewer = Date.parse(cached.updated_at ?? '') > Date.parse(fetched.updated_at ?? '');
  return isNewer && !cached._dirty ? cached : fetched;
}

const isCovered = (job: CachedJob, { start, end, covers }: FetchedWindow): boolean =>
  !!job.scheduled_date && job.scheduled_date >= start && job.scheduled_date <= end && covers?.(job) !== false;

/** Caches the fetched clients and returns them with the member's waiting changes. */
export const mergeServerClients = <Client extends CachedClient>(fetched: Client[]): Promise<Client[]> =>
  withOfflineDataLock(async () => {
    const businessId = currentBusinessId();
    // Fetched for the member who was signed in before.
    if (fetched.some(({ user_id }) => user_id && user_id !== businessId)) return fetched;
    const changes = waitingChanges(await getQueue(), 'CLIENT');
    const changed = new Set(changes.map(({ entityId }) => entityId));
    const found = new Set(fetched.map(({ id }) => id));
    const others = (await readStoredRows<Client>('CLIENT')).filter(
      ({ id }) => changed.has(id) && !found.has(id),
    );
    const clients = [...fetched, ...others];
    await keepRows('CLIENT', clients);
    return withChanges(clients, changes);
  });

/**
 * Updates a cached client after an online save. Otherwise the member would see the old values without a network, and
 * their next change could undo this one.
 */
export const changeCachedClient = (id: string, fields: Partial<CachedClient>): Promise<void> =>
  withOfflineDataLock(async () => {
    const clients = await readStoredRows<CachedClient>('CLIENT');
    if (!clients.some((client) => client.id === id)) return;
    await keepRows(
      'CLIENT',
      clients.map((client) => (client.id === id ? { ...client, ...fields } : client)),
    );
  });

const OWNER_KEY = 'tavrel_data_cache_owner';
/** The home screen stores its data under these keys. */
export const HOME_KEYS = {
  profile: 'tavrel_cached_profile',
  schedules: 'tavrel_cached_schedules',
  cardFacts: 'tavrel_cached_card_facts',
};
/**
 * The start of a storage key, which is followed by a business's id. The home screen keeps the business's skipped visits
 * there.
 */
export const SKIPPED_KEY_START = 'tavrel.rollingSkipped.v1.';
/**
 * The start of a storage key, which is followed by a day. The stored value is the time from which the rest of the
 * member's run on that day is worked out.
 */
export const ANCHOR_KEY_START = 'anchorTime_';
/** Followed by a member and a day: the member's hours in the seven days from that day. */
export const HOURS_WEEK_KEY_START = 'HOURS_WEEK_V1:';
/** Followed by a run's name: the roads between its stops. */
export const ROADS_KEY_START = 'tavrel.routeGeometry.v1.';

const KEY_STARTS = [SKIPPED_KEY_START, ANCHOR_KEY_START, HOURS_WEEK_KEY_START, ROADS_KEY_START];

let cacheEpoch = 0;

/** Increases when `dropCopies` runs. If that happened during a fetch, the fetched rows must not be cached. */
export const getDataCacheEpoch = (): number => cacheEpoch;

/** Call when a member signs in. Drops the caches if they belonged to another member, and returns whether they did. */
export const claimDataCachesFor = (userId: string, previousId?: string | null): Promise<boolean> =>
  withOfflineDataLock(async () => {
    try {
      const owner = await storage.get(OWNER_KEY);
      if (owner === userId) return false;
      const hasChanged = !!owner || (!!previousId && previousId !== userId);
      if (hasChanged) {
        await dropCopies();
        logger.logEvent('data_cache_owner_changed');
      }
      await storage.set(OWNER_KEY, userId);
      return hasChanged;
    } catch {
      return false;
    }
  });

/** Removes jobs, clients and other cached data. What waits to be sent stays. */
async function dropCopies(): Promise<void> {
  cacheEpoch += 1;
  const others = (await storage.keys()).filter((key) => KEY_STARTS.some((start) => key.startsWith(start)));
  await storage.remove(...Object.values(KEYS), ...Object.values(HOME_KEYS), ...others);
}

/** For a sign-out by hand, after which anybody may use the device. */
export const clearAllDataCaches = (): Promise<void> => withOfflineDataLock(dropCopies);

/** Forgets jobs and clients. What waits to be sent stays. */
export const clearDataCaches = (): Promise<void> =>
  withOfflineDataLock(() => storage.remove(...Object.values(KEYS)));

export type TimeEntry = Partial<Tables['time_entries']['Row']> & { id: string };

const entryKey = (userId: string, day: string) => `@clock_entry_${userId}_${day}`;

export async function cacheLocalTimeEntry(
  userId: string,
  day: string,
  entry: TimeEntry | null,
): Promise<void> {
  const key = entryKey(userId, day);
  await (entry ? storage.set(key, JSON.stringify(entry)) : storage.remove(key)).catch(() => {});
}

export const getLocalTimeEntry = (userId: string, day: string) =>
  readCopy(entryKey(userId, day)) as Promise<TimeEntry | null>;

/** The day of a member's shift, if the phone knows it. */
export async function getLocalTimeEntryDay(userId: string, entryId: string): Promise<string | null> {
  const start = entryKey(userId, '');
  const keys = await storage.keys().catch(() => []);
  for (const key of keys.filter((name) => name.startsWith(start))) {
    const day = key.slice(start.length);
    const entry = await getLocalTimeEntry(userId, day);
    if (entry?.id === entryId) return entry.scheduled_date || day || null;
  }
  return null;
}
