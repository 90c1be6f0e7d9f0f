import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { isSameJson } from '@/core/json';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import { mergeSeriesChanges, type ReanchorIntent } from './steps';

// The changes that still have to be sent, of all members who use this phone. They are sent in the queue's order, each
// while its own member is signed in.

const KEY = 'tavrel_pending_actions';
const BACKUP_KEY = 'tavrel_pending_actions_backup';
const MOST_ACTIONS = 500;

/** A visit as it was before its move. */
export interface MoveGuard {
  originalDate: string;
  paymentStatus: string;
  invoiceId: string | null;
  /** The visit's version after the first attempt, whose answer got lost. */
  writtenAt?: string;
}

/** An automatic start or stop of a job's timer (a step) is usually only saved if the job still has these values. */
export interface TimerGuard {
  startedAt: string | null;
  /** The step ends a running timer. */
  running: boolean;
  /** Not checked if missing. */
  scheduledDate?: string | null;
  lead?: string | null;
}

export interface QueuedAction {
  actionId: string;
  entityType: 'JOB' | 'CLIENT' | 'TIME_ENTRY';
  entityId: string;
  op: 'CREATE' | 'UPDATE' | 'DELETE' | 'SEASONAL_COMPLETE';
  payload: Record<string, unknown>;
  createdAt: string;
  /** A change with "error" is sent again when the app is next opened or the network is back. */
  status: 'queued' | 'error' | 'conflict';
  /** How often the backend has refused it. */
  attempts: number;
  userId?: string;
  businessId?: string;
  /** The version of the row that the change was made on. */
  baseUpdatedAt?: string | null;
  /**
   * The backend's values of the changed fields, as the phone knew them. For a deletion: the values that the job must
   * still have.
   */
  seen?: Record<string, unknown>;
  /**
   * When the work began. Only set if this start was already sent in an earlier change, but wasn't saved at once. The
   * start is then saved together with the end of the work.
   */
  startedAt?: string;
  reanchor?: ReanchorIntent;
  moveGuard?: MoveGuard;
  timerGuard?: TimerGuard;
  /** The note that a job was booked from, to be deleted once the job is saved. */
  bushNoteId?: string;
  /** For a booking: the client's other visits that were sent from this queue meanwhile. */
  bookedHere?: string[];
  lastError?: string;
  /** When it was first sent. The backend may have it since then, so its payload must not change any more. */
  sentAt?: string;
}

/** Whether the change marks the job as done. Such a change usually completes the job even if others have changed it. */
export const marksDone = ({ entityType, op, payload }: QueuedAction): boolean =>
  entityType === 'JOB' && (op === 'SEASONAL_COMPLETE' || (op === 'UPDATE' && payload.status === 'completed'));

const WORK_COLUMNS = ['status', 'skip_reason', 'started_at', 'completed_at'];

/** A change's columns that record work. In a "Done", they are saved even if the backend refuses the member's edits. */
export const workColumnsIn = ({ payload }: QueuedAction): QueuedAction['payload'] =>
  Object.fromEntries(Object.entries(payload).filter(([column]) => WORK_COLUMNS.includes(column)));

export const changesWork = (action: QueuedAction): boolean => Object.keys(workColumnsIn(action)).length > 0;

export const hasOnlyWork = (action: QueuedAction): boolean =>
  Object.keys(workColumnsIn(action)).length === Object.keys(action.payload).length;

/** Runs tasks that change the queue, or the cached jobs and clients, one after another. */
export const withOfflineDataLock = <T>(task: () => Promise<T>): Promise<T> =>
  exclusively('tavrel offline data', task);

function parseQueue(text: string): QueuedAction[] {
  const list: unknown = JSON.parse(text);
  if (!Array.isArray(list)) throw new SyntaxError('The stored queue is no list');
  return list as QueuedAction[];
}

/**
 * Call within `withOfflineDataLock`. Throws if the storage can't be read. With an empty list, the caller would
 * overwrite the queue.
 */
export async function readQueue(canRestore = true): Promise<QueuedAction[]> {
  try {
    const text = await storage.get(KEY);
    return text === null ? [] : parseQueue(text);
  } catch (failure) {
    console.error('[offlineStorage] Queue corruption detected, attempting backup recovery:', failure);
    const backup = await storage.get(BACKUP_KEY);
    try {
      const queue = parseQueue(backup ?? '');
      console.warn(`[offlineStorage] Recovered ${queue.length} actions from backup`);
      if (canRestore) await storage.set(KEY, backup!);
      return queue;
    } catch (backupFailure) {
      console.error('[offlineStorage] Backup recovery failed — queue lost');
      if (failure instanceof SyntaxError && backupFailure instanceof SyntaxError) return [];
      throw failure;
    }
  }
}

/** The queue as it stands; empty when it can't be read. */
export const getQueue = (): Promise<QueuedAction[]> => readQueue(false).catch(() => []);

/** Call within `withOfflineDataLock`. Returns whether the queue was stored. */
export async function saveQueue(queue: QueuedAction[]): Promise<boolean> {
  try {
    const text = JSON.stringify(queue);
    await storage.set(KEY, text);
    storage.set(BACKUP_KEY, text).catch(() => {});
    return true;
  } catch (failure) {
    console.error('saveQueue failed (storage full?):', failure);
    return false;
  }
}

/** Returns false if the change can't be stored. */
export const queueAction = (action: QueuedAction): Promise<boolean> =>
  withOfflineDataLock(() => queueActionInLock(action));

/** `queueAction` for callers that already run in `withOfflineDataLock`. */
export async function queueActionInLock(action: QueuedAction): Promise<boolean> {
  const owned: QueuedAction = {
    ...action,
    userId: action.userId ?? getCachedUserId() ?? undefined,
    businessId: action.businessId ?? getCachedBusinessId() ?? undefined,
  };
  if (!owned.userId) {
    Object.assign(owned, { status: 'error', lastError: 'identity_missing' });
  }
  let queue: QueuedAction[];
  try {
    queue = await readQueue();
  } catch {
    return false;
  }
  if (queue.length >= MOST_ACTIONS) {
    console.warn(`Offline queue full (${MOST_ACTIONS} actions). Dropping oldest error/conflict entries.`);
    const waiting = queue.filter(({ status }) => status === 'queued');
    if (waiting.length === queue.length) {
      console.error('Offline queue full with all queued actions. Refusing new action.');
      return false;
    }
    await saveQueue(waiting);
    queue = waiting;
  }
  const next = joinQueue(queue, owned);
  return next === queue || saveQueue(next);
}

/** The queue with the action added. If possible, it is merged into the last change of the same job or client. */
function joinQueue(queue: QueuedAction[], action: QueuedAction): QueuedAction[] {
  const earlier = queue.filter(
    ({ entityType, entityId, userId, businessId }) =>
      entityType === action.entityType &&
      entityId === action.entityId &&
      (!action.userId || (userId === action.userId && businessId === action.businessId)),
  );
  const replace = (old: QueuedAction, next: QueuedAction) =>
    queue.map((other) => (other === old ? next : other));

  const refusedCreate = earlier.find(isRefusedCreate);
  if (refusedCreate && action.op === 'DELETE') return queue.filter((other) => !earlier.includes(other));
  // The new change may correct what the backend has refused.
  if (refusedCreate) Object.assign(refusedCreate, { status: 'queued', attempts: 0 });
  // A client's failed changes are sent again before the new change. If they arrived after it, they would overwrite it.
  for (const failed of earlier.filter(
    ({ entityType, status }) => entityType === 'CLIENT' && status === 'error',
  )) {
    if (failed.userId) Object.assign(failed, { status: 'queued', attempts: 0 });
  }

  if (action.entityType === 'CLIENT') {
    for (const other of earlier) {
      forgetSeen(action, other);
      forgetSeen(other, action);
    }
  }

  const last = earlier.findLast(({ status }) => status === 'queued');
  if (!last || last.sentAt) return [...queue, action];
  // Changes of a series and of its single visits stay in their order.
  const overtakesSeries = queue
    .slice(queue.indexOf(last) + 1)
    .some(({ reanchor }) => reanchor || action.reanchor);
  const mayCorrect = last === refusedCreate || last.attempts > 0;
  const staysApart = !mayCorrect && isForOneVisit(last, action);
  if (action.op === 'UPDATE' && !overtakesSeries && !staysApart && canMerge(last, action))
    return replace(last, merge(last, action));
  if (action.op === 'SEASONAL_COMPLETE' && last.op === action.op) return queue;
  return [...queue, action];
}

/**
 * If a column has two waiting changes, the backend may have the value of either, or still the one before. So they are
 * sent without a check whether others have changed the column.
 */
function forgetSeen(action: QueuedAction, { payload }: QueuedAction): void {
  const seen = Object.entries(action.seen ?? {}).filter(([column]) => !(column in payload));
  action.seen = Object.fromEntries(seen);
}

/** The backend has refused this new row, so changes that build on it can't be sent either. */
export const isRefusedCreate = ({ op, status, sentAt }: QueuedAction): boolean =>
  op === 'CREATE' && status === 'error' && !sentAt;

function canMerge(last: QueuedAction, update: QueuedAction): boolean {
  if (update.entityType === 'TIME_ENTRY') return false;
  if (leavesSeriesBehind(last, update)) return false;
  if (startsAfterStop(last, update)) return false;
  // The server may have booked this visit of the series too. It then ignores the phone's booking, so later changes must
  // be sent on their own.
  if (last.op === 'CREATE') return !last.payload.recurrence_source_id;
  // The backend has refused the last change, perhaps over a price. It might refuse the merged change too.
  if (last.entityType === 'JOB' && last.attempts) return false;
  const isOnSameVersion = !update.baseUpdatedAt || update.baseUpdatedAt === last.baseUpdatedAt;
  return last.op === 'UPDATE' && !last.timerGuard && !update.timerGuard && isOnSameVersion;
}

/** The columns of a visit's work, place and crew. The user decides whether later visits get a change of these too. */
export const WORK_OF_SERIES = [
  'price',
  'duration_minutes',
  'service_type',
  'unit_line_items',
  'extra_items',
  'property_id',
  'assigned_to',
  'helper_id',
];

/**
 * Whether the update changes the work of one visit, while the booking of its series still waits. The server makes the
 * later visits like the booking, so the two are sent apart.
 */
const isForOneVisit = ({ op, payload: booked }: QueuedAction, { payload, reanchor }: QueuedAction): boolean =>
  op === 'CREATE' && !!booked.frequency && !reanchor && WORK_OF_SERIES.some((column) => column in payload);

/**
 * Whether `last` must be sent on its own, before the next change. A change of a series is saved for one visit, and then
 * copied to the later visits. This copying must come first if the next change closes the visit, or changes the same
 * fields for this visit only.
 */
function leavesSeriesBehind(last: QueuedAction, { payload, reanchor: own }: QueuedAction): boolean {
  if (!last.reanchor) return false;
  // Both changes alter the line items of the whole series, but in between, items were changed for this visit only. If
  // the two were merged, the series would get these items too.
  if (last.reanchor.lines && own?.lines && !isSameJson(last.reanchor.lines.after, own.lines.before))
    return true;
  if ((payload.status ?? 'pending') !== 'pending') return true;
  const { newDate, serviceType, expectedFixedStartTime, changed = [] } = last.reanchor;
  const ofSeries = {
    ...Object.fromEntries(changed.map((column) => [column, last.payload[column]])),
    service_type: serviceType,
    scheduled_date: newDate,
    fixed_start_time: expectedFixedStartTime,
  };
  const differs = ([column, value]: [string, unknown]) =>
    value !== undefined && payload[column] !== undefined && !isSameJson(payload[column], value);
  return !own && Object.entries(ofSeries).some(differs);
}

/**
 * If the timer is started again after a stop, each start and stop must be sent on its own. Merged, they would replace
 * the hours before the last start.
 */
const startsAfterStop = ({ payload: last }: QueuedAction, { payload }: QueuedAction): boolean =>
  (!!last.completed_at && !!payload.started_at && !payload.completed_at) ||
  (!!last.started_at && last.completed_at === null && !!payload.completed_at);

function merge(earlier: QueuedAction, update: QueuedAction): QueuedAction {
  const originalDate = earlier.reanchor?.originalDate ?? earlier.moveGuard?.originalDate;
  const isSeriesMoving = !!earlier.reanchor && !earlier.reanchor.keepsRhythm;
  return {
    ...earlier,
    payload: { ...earlier.payload, ...update.payload },
    seen: { ...update.seen, ...earlier.seen },
    moveGuard: earlier.op === 'CREATE' ? undefined : (earlier.moveGuard ?? update.moveGuard),
    // The earlier change hasn't been copied to the later visits yet. So `originalDate` stays the day that the visit had
    // before both changes.
    reanchor: update.reanchor
      ? {
          ...update.reanchor,
          originalDate: originalDate ?? update.reanchor.originalDate,
          ...(isSeriesMoving && { keepsRhythm: false }),
          ...(earlier.reanchor && mergeSeriesChanges(earlier.reanchor, update.reanchor)),
        }
      : earlier.reanchor,
    createdAt: update.createdAt,
  };
}

const isOfCachedUser = ({ userId }: QueuedAction): boolean => {
  const cached = getCachedUserId();
  return !userId || !cached || userId === cached;
};

export interface QueueStats {
  /** The changes of all members who use this phone. */
  total: number;
  /** `queued` and `errors` count only the signed-in member's changes. */
  queued: number;
  errors: number;
  conflicts: number;
}

export async function getQueueStats(): Promise<QueueStats> {
  const queue = await getQueue();
  const count = (wanted: QueuedAction['status'], actions = queue) =>
    actions.filter(({ status }) => status === wanted).length;
  const own = queue.filter(isOfCachedUser);
  return {
    total: queue.length,
    queued: count('queued', own),
    errors: count('error', own),
    conflicts: count('conflict'),
  };
}

/** The signed-in member's notes that have a waiting booking. */
export async function getQueuedNoteBookingIds(): Promise<Set<string>> {
  const bookings = (await getQueue()).filter(
    ({ entityType, op, status, userId, businessId }) =>
      entityType === 'JOB' &&
      op === 'CREATE' &&
      status !== 'conflict' &&
      userId === getCachedUserId() &&
      businessId === getCachedBusinessId(),
  );
  return new Set(bookings.flatMap(({ bushNoteId }) => bushNoteId ?? []));
}

/** The jobs whose deletion still waits, whoever deleted them. */
export async function getPendingJobDeleteIds(): Promise<Set<string>> {
  const deletes = (await getQueue()).filter(
    ({ entityType, op, status }) => entityType === 'JOB' && op === 'DELETE' && status === 'queued',
  );
  return new Set(deletes.map(({ entityId }) => entityId));
}

/**
 * Lets changes that were set aside be sent once more, as the cause may be gone. At the first refusal they are set aside
 * again, so that they hold up no others.
 */
export const requeueErroredActions = (): Promise<void> =>
  withOfflineDataLock(async () => {
    const queue = await readQueue();
    const errored = queue.filter(({ status, userId }) => status === 'error' && userId);
    for (const action of errored) action.status = 'queued';
    if (errored.length) await saveQueue(queue);
  });
