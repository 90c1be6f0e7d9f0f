import { type CachedJob, readStoredRows, withEarlierVersion, keepRows } from './caches';
import { isSameColumnValue } from './compare';
import {
  withOfflineDataLock,
  marksDone,
  hasOnlyWork,
  type QueuedAction,
  readQueue,
  saveQueue,
} from './queue';
import type { Sent } from './sender';

/** What became of a change that was sent. */
export type Outcome = {
  action: QueuedAction;
  /** New values for an action that stays in the queue, because it or a follow-up step has failed. */
  kept?: Partial<QueuedAction>;
  /** The change is stuck, and has held up the later ones for long enough. */
  canBeOvertaken?: boolean;
} & (Sent | { result: 'failed'; row?: undefined });

/** The member's changes of a job that wait before and behind this one. */
function changesBeside(actions: QueuedAction[], { actionId, userId }: QueuedAction, jobId: string) {
  const place = actions.findIndex((other) => other.actionId === actionId);
  const areOfJob = (some: QueuedAction[]) =>
    some.filter((other) => other.entityId === jobId && other.userId === userId && other.status === 'queued');
  return {
    before: areOfJob(actions.slice(0, Math.max(place, 0))),
    after: areOfJob(actions.slice(place + 1)),
  };
}

const TIMER_COLUMNS = ['started_at', 'completed_at'];

/** Whether the change is only a start or a stop whose time a later Done will record anyway. */
export const isRepeatedByDone = (actions: QueuedAction[], action: QueuedAction): boolean =>
  Object.keys(action.payload).every((column) => TIMER_COLUMNS.includes(column)) &&
  changesBeside(actions, action, action.entityId).after.some(marksDone);

/** The backend records a Done for the day and the workers that the job had on the phone. */
export const DONE_REFERS_TO = ['status', 'scheduled_date', 'assigned_to', 'helper_id'] as const;

/** The backend merges changed lines with the visit's own: see `lines_with_change`. */
export const LINES = ['price', 'extra_items', 'unit_line_items'] as const;

/**
 * Gives the job's waiting changes the version and the id of the saved row. But if others have changed the same columns
 * as a waiting change, that change keeps its old version, and so becomes a conflict.
 */
export function rebaseWaiting(actions: QueuedAction[], outcome: Outcome): void {
  const { action, result, row } = outcome;
  const { actionId, entityType, entityId, op, payload } = action;
  if (entityType !== 'JOB') return;
  if (result !== 'saved' && typeof payload.started_at === 'string') {
    for (const later of changesBeside(actions, action, entityId).after) later.startedAt = payload.started_at;
  }
  if (!row?.id) return;
  for (const other of actions) {
    if (other.actionId === actionId) continue;
    rename(other, entityId, row.id);
    const areBookings = op === 'CREATE' && other.op === 'CREATE';
    if (areBookings && other.userId === action.userId && other.payload.client_id === payload.client_id)
      other.bookedHere = [...new Set(other.bookedHere).add(row.id)];
  }

  if (result !== 'saved') return;

  const { before, after } = changesBeside(actions, action, row.id);
  // Skip an overtaken change if `action` has set one of its columns.
  const isReplaced = (overtaken: QueuedAction) =>
    Object.keys(overtaken.payload).some((column) => column in payload);
  for (const other of [...before.filter((overtaken) => !isReplaced(overtaken)), ...after]) {
    const seen = Object.entries(other.seen ?? {}).map(([column, value]) => {
      const stored = row[column as keyof typeof row];
      return { column, stored, value: op !== 'CREATE' && column in payload ? stored : value };
    });
    if (outcome.wasAsKnown) {
      // Skip a change that the member made on another version of the job, without seeing what others had changed.
      if (other.baseUpdatedAt !== (op === 'CREATE' ? payload.updated_at : action.baseUpdatedAt)) continue;
    } else {
      // A Done keeps its old version. From that, the backend finds the day and the workers that the member saw, which
      // others may have changed since.
      if (marksDone(other) && hasOnlyWork(other) && !DONE_REFERS_TO.some((column) => column in payload))
        continue;
      if (outcome.wasChanged && !other.seen) continue;
      const isOlder = Date.parse(other.baseUpdatedAt ?? '') < Date.parse(action.baseUpdatedAt ?? '');
      if (isOlder || seen.some(({ column, stored, value }) => !isSameColumnValue(column, stored, value)))
        continue;
    }
    other.baseUpdatedAt = row.updated_at;
    // For line items, `seen` gets only what the phone has sent, although the saved row may also have items from the
    // series. The waiting change doesn't have these. If they were in `seen`, the backend would think that the member
    // had removed them.
    const isLine = (column: string) => column in payload && LINES.some((line) => line === column);
    other.seen = Object.fromEntries(
      seen.map(({ column, stored }) => [column, isLine(column) ? payload[column] : stored]),
    );
  }
}

function rename(action: QueuedAction, localId: string, id: string): void {
  const { payload, reanchor } = action;
  if (action.entityId === localId) action.entityId = id;
  if (payload.id === localId) payload.id = id;
  if (payload.recurrence_source_id === localId) payload.recurrence_source_id = id;
  if (reanchor?.jobId === localId) reanchor.jobId = id;
}

export interface Settlement {
  outcomes: Outcome[];
  /** The `actionId` of each conflict that the member was told of. These leave the queue. */
  announced: Set<string>;
  /** The `actionId` of each change that no replay has sent yet. */
  unsent: Set<string>;
  /** Whether the caches still belong to the changes' member. */
  ownsCaches: () => boolean;
}

/** Stores the outcomes, and returns whether that worked. If not, the changes are sent again. */
export const settle = ({ outcomes, announced, unsent, ownsCaches }: Settlement): Promise<boolean> =>
  withOfflineDataLock(async () => {
    // The rows first: if the app is killed in between, it still shows what was sent.
    if (ownsCaches()) {
      await settleRows('JOB', outcomes);
      await settleRows('CLIENT', outcomes);
    }
    const byId = new Map(outcomes.map((outcome) => [outcome.action.actionId, outcome]));
    const queue = await readQueue();
    for (const outcome of outcomes) rebaseWaiting(queue, outcome);
    const isLeft = (outcome?: Outcome) => !outcome || !!outcome.kept || outcome.result === 'conflict';
    const left = queue.filter(
      ({ actionId, status }) =>
        isLeft(byId.get(actionId)) && !announced.has(actionId) && status !== 'conflict',
    );
    for (const action of left) {
      Object.assign(action, byId.get(action.actionId)?.kept);
      if (unsent.has(action.actionId)) delete action.sentAt;
    }
    return saveQueue(left);
  });

async function settleRows(kind: 'JOB' | 'CLIENT', outcomes: Outcome[]): Promise<void> {
  const changed = outcomes.filter(
    ({ action, result, row }) => action.entityType === kind && (result === 'over' || row !== undefined),
  );
  if (!changed.length) return;
  const rows = new Map((await readStoredRows<CachedJob>(kind)).map((row) => [row.id, row]));
  for (const outcome of changed) {
    const { action, result, row } = outcome;
    const { entityId, op, payload } = action;
    const id = row?.id ?? entityId;
    const old =
      rows.get(id) ?? rows.get(entityId) ?? (op === 'CREATE' ? (payload as unknown as CachedJob) : undefined);
    if (id !== entityId) rows.delete(entityId);
    if (row === null || (op === 'DELETE' && result === 'over')) {
      rows.delete(id);
      continue;
    }
    if (!old && !row) continue;
    const { _dirty, _earlier, ...next }: CachedJob = { ...old, updated_at: undefined, ...row, id };
    if (next.status === 'pending_sync') next.status = 'pending';
    const isMoved = DONE_REFERS_TO.some(
      (column) => !(column in payload) && !isSameColumnValue(column, next[column], old?.[column]),
    );
    const isOwn = result === 'saved' && (outcome.wasAsKnown || !isMoved);
    rows.set(id, isOwn ? withEarlierVersion(old, next) : next);
  }
  await keepRows(kind, [...rows.values()]);
}
