import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import type { Database } from '@/core/database';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import type { ShownStatus } from '@/core/states';
import { storage } from '@/platform/storage';
import { getQueue, inOrder, isDone, type QueuedAction } from './queue';
import { readCopy } from './readCopy';
import { RESTAMP_JOBS_FLAG } from './shapes';

// What the screens show without a network. The device keeps the rows as the backend last gave them; the
// member's own changes stand in the queue alone, and are laid over the rows whenever these are read. So a
// change is there or not, whole, when the app is killed at any moment.

type Tables = Database['public']['Tables'];

interface LocalMarks {
  /** A change of it still waits to be sent. */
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

/** For tasks of `inOrder`: the rows as the backend last gave them. */
export async function readRows<Row extends CachedJob | CachedClient>(kind: Kind): Promise<Row[]> {
  try {
    const rows: unknown = JSON.parse((await storage.get(KEYS[kind])) ?? '[]');
    return Array.isArray(rows) ? (rows.map(asRow) as Row[]) : [];
  } catch {
    return [];
  }
}

/** Earlier versions of the app stored jobs as screens show them, with their client's fields among their own. */
function asRow(stored: Record<string, unknown>): object {
  if (!('clientName' in stored)) return stored;
  const {
    clientId: id,
    clientName: name,
    address: address_text,
    preferWhatsApp: use_whatsapp,
    ...job
  } = stored;
  const { phone, email, lat, lng, client_instructions: notes } = job;
  const client = { id, name, address_text, phone, email, lat, lng, use_whatsapp, notes };
  return { ...job, client_id: id, location_address: address_text, clients: id && client };
}

/** For tasks of `inOrder`. */
export async function writeRows(kind: Kind, rows: (CachedJob | CachedClient)[]): Promise<void> {
  try {
    await storage.set(KEYS[kind], JSON.stringify(rows));
  } catch (failure) {
    console.error(`Storing ${KEYS[kind]} failed:`, failure);
  }
}

const isOwn = ({ userId, businessId }: QueuedAction): boolean =>
  userId === getCachedUserId() && (!businessId || businessId === (getCachedBusinessId() ?? userId));

/** The signed-in member's waiting changes. A refused new row is shown too, or it would be forgotten. */
const waitingChanges = (queue: QueuedAction[], kind: Kind): QueuedAction[] =>
  queue.filter(
    (action) =>
      action.entityType === kind && isOwn(action) && (action.status === 'queued' || action.op === 'CREATE'),
  );

/** What of the signed-in member's changes of jobs the backend doesn't have yet. */
export const getWaitingJobChanges = async (): Promise<QueuedAction[]> =>
  waitingChanges(await getQueue(), 'JOB');

/** The signed-in member's clock-ins and clock-outs that the backend doesn't have yet. */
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
  // In this order: a change that is sent meanwhile leaves the queue after it has reached the rows.
  const queue = await getQueue();
  return withChanges(await readRows<Row>(kind), waitingChanges(queue, kind));
}

/** With the member's own changes, sent or not. */
export const getCachedJobs = (): Promise<CachedJob[]> => getCached('JOB');
export const getCachedClients = (): Promise<CachedClient[]> => getCached('CLIENT');

/** Takes what `getCachedJobs` answered, but keeps the backend's own rows where changes wait. */
const replaceCached = (kind: Kind, next: (CachedJob | CachedClient)[]): Promise<void> =>
  inOrder(async () => {
    const changed = new Set(waitingChanges(await getQueue(), kind).map(({ entityId }) => entityId));
    const rows = new Map((await readRows(kind)).map((row) => [row.id, row]));
    await writeRows(
      kind,
      next.flatMap((row) => (changed.has(row.id) ? (rows.get(row.id) ?? []) : row)),
    );
  });

export const cacheJobs = (jobs: CachedJob[]): Promise<void> => replaceCached('JOB', jobs);
export const cacheClients = (clients: CachedClient[]): Promise<void> => replaceCached('CLIENT', clients);

/**
 * Brings what was saved online into the cached jobs: the changed fields and the row's new `updated_at`.
 * Jobs that the backend doesn't have yet are not among them.
 */
export const changeCachedJobs = (change: (jobs: CachedJob[]) => CachedJob[]): Promise<void> =>
  inOrder(async () => {
    const before = await readRows<CachedJob>('JOB');
    const known = new Map(before.map((job) => [job.id, job]));
    await writeRows(
      'JOB',
      change(before).map((job) => replacing(known.get(job.id), job)),
    );
  });

/** The row that this phone's own change made of the old one. */
export function replacing<Row extends CachedJob | CachedClient>(old: Row | undefined, row: Row): Row {
  if (!old?.updated_at || old.updated_at === row.updated_at) return row;
  return { ...row, _earlier: [...(old._earlier ?? []), old.updated_at] };
}

/**
 * The version of the job that a change builds on. A screen may still hold one that the phone's own changes
 * have replaced: with that, the change would look like a conflict with somebody else.
 */
export function versionFor(job: CachedJob | undefined, known?: string | null): string | null {
  // The backend writes "+00:00": what ends in "Z" is a time by the phone's clock.
  if (known && !known.endsWith('Z') && !job?._earlier?.includes(known)) return known;
  return job?.updated_at ?? known ?? null;
}

/** The days that were fetched, both included, and whether a job is one that the fetch looked for. */
export interface FetchedWindow {
  start: string;
  end: string;
  covers?: (job: CachedJob) => boolean;
}

/**
 * Caches the fetched jobs and answers them with the member's waiting changes. `epoch` is `getDataCacheEpoch`
 * from before the fetch.
 */
export const mergeServerJobs = <Job extends CachedJob>(
  fetched: Job[],
  window?: FetchedWindow,
  epoch = cacheEpoch,
): Promise<Job[]> =>
  inOrder(async () => {
    if (epoch !== cacheEpoch) return fetched;
    const changes = waitingChanges(await getQueue(), 'JOB');
    const cached = await readRows<Job>('JOB');
    const known = new Map(cached.map((job) => [job.id, job]));
    const newest = fetched.map((job) => newer(known.get(job.id), job));

    // A changed job that the fetch looked for and didn't find is gone. One on another day may still be
    // moved into view, or out of it. One that is done counts as this member's, though it was taken from them.
    const changed = new Set(changes.map(({ entityId }) => entityId));
    const staying = new Set(
      changes.flatMap((change) =>
        'scheduled_date' in change.payload || isDone(change) ? change.entityId : [],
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
    // A look at one member's jobs, or at a far month, must not cost the phone the run of these days.
    const listed = new Set(jobs.map(({ id }) => id));
    const spared = cached.filter((job) => window && !listed.has(job.id) && !isCovered(job, window));
    await writeRows('JOB', thoseAtHand([...jobs, ...spared.filter(isNearToday())], changed, window));
    return withChanges(jobs, changes);
  });

const KEPT_DAYS = 14;

function isNearToday(): (job: CachedJob) => boolean {
  const today = getBusinessToday();
  const start = getBusinessDateOffset(today, -KEPT_DAYS);
  const end = getBusinessDateOffset(today, KEPT_DAYS);
  return (job) => isCovered(job, { start, end });
}

/** Each tap writes the copy anew, which takes a phone about a second for 10,000 jobs. */
const MOST_KEPT = 3000;

/**
 * Of a large business the phone keeps whole days, those nearest to today or to the middle of the window, which is the day
 * on screen. What waits to be sent and what is being timed stays too.
 */
function thoseAtHand(jobs: CachedJob[], changed: ReadonlySet<string>, window?: FetchedWindow): CachedJob[] {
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
  if (cached.updated_at === fetched.updated_at) return { ...fetched, _earlier: cached._earlier };
  const isNewer = Date.parse(cached.updated_at ?? '') > Date.parse(fetched.updated_at ?? '');
  return isNewer && !cached._dirty ? cached : fetched;
}

const isCovered = (job: CachedJob, { start, end, covers }: FetchedWindow): boolean =>
  !!job.scheduled_date && job.scheduled_date >= start && job.scheduled_date <= end && covers?.(job) !== false;

/** Caches the fetched clients and answers them with the member's waiting changes. */
export const mergeServerClients = <Client extends CachedClient>(fetched: Client[]): Promise<Client[]> =>
  inOrder(async () => {
    const businessId = getCachedBusinessId() ?? getCachedUserId();
    // Fetched for the member who was signed in before.
    if (fetched.some(({ user_id }) => user_id && user_id !== businessId)) return fetched;
    const changes = waitingChanges(await getQueue(), 'CLIENT');
    const changed = new Set(changes.map(({ entityId }) => entityId));
    const found = new Set(fetched.map(({ id }) => id));
    const others = (await readRows<Client>('CLIENT')).filter(({ id }) => changed.has(id) && !found.has(id));
    const clients = [...fetched, ...others];
    await writeRows('CLIENT', clients);
    return withChanges(clients, changes);
  });

/**
 * Brings what was saved online into a cached client. Without a network the member would else meet the old values, and
 * their next change of these would undo the one before.
 */
export const changeCachedClient = (id: string, fields: Partial<CachedClient>): Promise<void> =>
  inOrder(async () => {
    const clients = await readRows<CachedClient>('CLIENT');
    if (!clients.some((client) => client.id === id)) return;
    await writeRows(
      'CLIENT',
      clients.map((client) => (client.id === id ? { ...client, ...fields } : client)),
    );
  });

const OWNER_KEY = 'tavrel_data_cache_owner';
/** The home screen writes them. */
export const HOME_KEYS = {
  profile: 'tavrel_cached_profile',
  schedules: 'tavrel_cached_schedules',
  cardFacts: 'tavrel_cached_card_facts',
};
/** With a business's id behind it: its skipped visits, as the home screen last read them. */
export const SKIPPED_KEY_START = 'tavrel.rollingSkipped.v1.';
/** With a day behind it: the time from which the rest of the member's run is worked out. */
export const ANCHOR_KEY_START = 'anchorTime_';
/** With a member and a day behind it: their hours in the seven days from then on. */
export const HOURS_WEEK_KEY_START = 'HOURS_WEEK_V1:';
/** With a run's name behind it: the roads between its stops. */
export const ROADS_KEY_START = 'tavrel.routeGeometry.v1.';

const KEY_STARTS = [SKIPPED_KEY_START, ANCHOR_KEY_START, HOURS_WEEK_KEY_START, ROADS_KEY_START];

let cacheEpoch = 0;

/** Grows when the copies are dropped. Who fetches long reads it before, and compares after. */
export const getDataCacheEpoch = (): number => cacheEpoch;

/** Gives the caches to the member who signs in, and answers whether they were another's. */
export const claimDataCachesFor = (userId: string, previousId?: string | null): Promise<boolean> =>
  inOrder(async () => {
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

/** Removes all that screens keep of the business. What waits to be sent stays. */
async function dropCopies(): Promise<void> {
  cacheEpoch += 1;
  const others = (await storage.keys()).filter((key) => KEY_STARTS.some((start) => key.startsWith(start)));
  await storage.remove(...Object.values(KEYS), ...Object.values(HOME_KEYS), ...others);
}

/** For a sign-out by hand: whoever uses the device next may be anybody. */
export const forgetBusiness = (): Promise<void> => inOrder(dropCopies);

/** Forgets jobs and clients. What waits to be sent stays. */
export const clearDataCaches = (): Promise<void> => inOrder(() => storage.remove(...Object.values(KEYS)));

export type TimeEntry = Partial<Tables['time_entries']['Row']> & { id: string };

const entryKey = (userId: string, day: string) => `@clock_entry_${userId}_${day}`;

/** Null for a day without a shift. */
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
