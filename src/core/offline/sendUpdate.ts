import type { Json, Row, Update } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { logger } from '@/core/logging/logger';
import { isOneOf, NOTHING_PAID_STATES, PAID_STATES, SETTLED_STATES, type PaymentStatus } from '@/core/states';
import { where } from '../edits';
import { tellOfVoidedInvoices } from '../voidedInvoices';
import { hasPatchValues, isSameColumnValue } from './compare';
import { type AddConditions, updateJobsWith } from './jobsUpdate';
import { completeChangedJob, saveHours } from './lateWork';
import { marksDone, hasOnlyWork, type MoveGuard, type QueuedAction, type TimerGuard } from './queue';
import { moveSeasonVisit } from './seasonVisits';
import { readJob, type Sender, type Sent } from './sender';
import { LINES } from './settle';
import { stripServerOwnedPayment, toServerJobUpdate } from './shapes';

/** A change of a job, from the queue or straight from a tap. */
interface ChangeToSend extends QueuedAction {
  /** The conditions that the job must meet. Set only for taps, which are sent at once. */
  onlyIf?: AddConditions;
  /** Sends the tap again if others have changed the job meanwhile. It overwrites only its own columns. */
  wins?: boolean;
}

/** Sends a change of a job, and decides what becomes of it if others have changed the job meanwhile. */
export async function sendUpdate(change: ChangeToSend, sender: Sender): Promise<Sent> {
  const sent = await sendWithFallbacks(change, sender);
  if (change.payload.status === 'skipped' && sent.result === 'saved')
    tellOfVoidedInvoices(Number(sent.row.has_voided_invoice));
  return sent;
}

/** Work is recorded even if others have changed the job. */
async function sendWithFallbacks(action: ChangeToSend, sender: Sender): Promise<Sent> {
  const { payload, baseUpdatedAt = null, timerGuard, onlyIf } = action;
  const send = onlyIf ? sendTap : sendEdit;
  const sent = await (timerGuard ? sendTimerStep(action, timerGuard, sender) : send(action, sender));
  if (sent.result === 'saved' || (!baseUpdatedAt && !marksDone(action))) return sent;
  // A change with `onlyIf` comes straight from a tap. If it was refused, go on only if it marks the job as done.
  if (onlyIf && !(baseUpdatedAt && marksDone(action))) return sent;
  // Somebody else has marked the job as done, perhaps without having been there. This start or stop shows when the work
  // was really done, so its time is recorded like that of a "Done".
  const isWorkOfDone = !payload.status && hasOnlyWork(action) && sent.row?.status === 'completed';
  if (marksDone(action) || isWorkOfDone) return recordWork(action, baseUpdatedAt, sent, sender);
  return timerGuard || !baseUpdatedAt ? sent : followSeries(action, baseUpdatedAt, sent, sender);
}

/**
 * Records work that was done, even if others have changed the job. Without a version, the backend assumes that the
 * member saw the job as it is now.
 */
async function recordWork(
  action: ChangeToSend,
  version: string | null,
  sent: Sent,
  sender: Sender,
): Promise<Sent> {
  const times = { started_at: action.startedAt, ...toServerJobUpdate(action.payload) };
  const row = await completeChangedJob(sender, action.entityId, version, times);
  if (!row) return saveHours(action, sent, sender);
  // Then the edits that came with the work
  return hasOnlyWork(action) ? { result: 'saved', row, wasChanged: true } : sendEdit(action, sender);
}

/**
 * A member's change of a series also changes its visits. If nothing else has changed this visit, sends the refused
 * change again on the visit's new version.
 */
async function followSeries(
  action: QueuedAction,
  version: string,
  sent: Sent,
  sender: Sender,
): Promise<Sent> {
  const baseUpdatedAt = await sender.ask(
    sender.client.rpc('version_with_series', { p_job_id: action.entityId, p_version: version }),
  );
  return baseUpdatedAt ? sendEdit({ ...action, baseUpdatedAt }, sender) : saveHours(action, sent, sender);
}

/** A queued change may also have fields that only the phone uses, and payments that only the server may set. */
const columnsToSet = ({ payload, onlyIf }: ChangeToSend): Update<'jobs'> =>
  onlyIf ? payload : stripServerOwnedPayment(toServerJobUpdate(payload));

const always: AddConditions = (update) => update;

/** What a job must have for a step of its timer. */
const columnsOfTimer = ({ startedAt, running, scheduledDate, lead }: TimerGuard) => ({
  status: 'pending',
  started_at: startedAt,
  completed_at: running ? null : undefined,
  scheduled_date: scheduledDate,
  assigned_to: lead,
});

/**
 * Saves a start or stop of the job timer if the job still has the values in `guard`, whatever its version is. If the
 * job has other values, a change that `writeJob` sent straight away is put into the queue, to be tried again. A change
 * that already comes from the queue is usually dropped without telling the member.
 */
async function sendTimerStep(action: ChangeToSend, guard: TimerGuard, sender: Sender): Promise<Sent> {
  const { actionId, entityId, onlyIf = always } = action;
  const patch = columnsToSet(action);
  const key = { id: entityId, user_id: sender.businessId, archived: false, ...columnsOfTimer(guard) };
  const [changed] = await sender.ask(onlyIf(where(updateJobsWith(sender.client, patch), key)).select());
  if (!changed && action.onlyIf) return { result: 'conflict' };
  const row = changed ?? (await readJob(sender, 'id', entityId));
  if (!row) return { result: 'conflict', row };
  if (changed || hasPatchValues(row, patch)) return { result: 'saved', row };
  logger.logEvent('sync_timer_step_dropped', { actionId });
  return { result: 'over', row };
}

async function sendTap(change: ChangeToSend, sender: Sender): Promise<Sent> {
  const { entityId, baseUpdatedAt, wins } = change;
  const patch = columnsToSet(change);
  let version = baseUpdatedAt;
  for (;;) {
    // The update only applies to this version. So if it arrives late, it can't undo the member's next change.
    const changed = version && (await writeOn(version, change, patch, sender));
    if (changed) return { result: 'saved', row: changed };
    if (!wins) return { result: 'conflict' };
    const row = await readJob(sender, 'id', entityId);
    // A Done isn't sent again: `recordWork` completes the job as the member saw it.
    if (!row || row.updated_at === version || (version && marksDone(change)))
      return { result: 'conflict', row };
    version = row.updated_at;
  }
}

/** Saves the change unless others have changed the job since the member saw it. */
async function sendEdit(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, baseUpdatedAt, seen, moveGuard, reanchor } = action;
  const patch = columnsToSet(action);
  const isMove = !!moveGuard || (!!reanchor && !!patch.scheduled_date);
  if (!isMove && baseUpdatedAt) {
    const row = await writeOn(baseUpdatedAt, action, patch, sender);
    if (row) return { result: 'saved', row, wasAsKnown: true };
  }
  const row = await readJob(sender, 'id', entityId);
  if (!row) return { result: 'conflict', row };
  // The answer to an earlier attempt may have got lost.
  if (hasPatchValues(row, patch)) return { result: 'saved', row };
  if (isPaidSince(row, patch)) return { result: 'over', row };

  const wasAsKnown = row.updated_at === baseUpdatedAt;
  const isFirstAttempt = Date.parse(row.updated_at) === Date.parse(moveGuard?.writtenAt ?? '');
  const canWrite = wasAsKnown || isFirstAttempt || isPartlyApplied(row, patch, seen);
  if (!canWrite || (moveGuard && hasNewMoney(row, moveGuard, !!reanchor))) return { result: 'conflict', row };
  if (isMove && reanchor && row.seasonal_plan_id) return moveSeasonVisit(action, patch, row, sender);
  const changed = await writeOn(row.updated_at, action, patch, sender);
  if (!changed) {
    const present = await readJob(sender, 'id', entityId);
    // An earlier attempt may have arrived only now.
    return present?.updated_at === row.updated_at
      ? { result: 'conflict', row: present }
      : sendEdit(action, sender);
  }
  // If an earlier attempt has moved the visit, its row no longer has the old day.
  const movedFrom = isFirstAttempt || hasMoved(action, row) ? undefined : row.scheduled_date;
  return { result: 'saved', row: changed, wasAsKnown, movedFrom };
}

/** An earlier attempt has moved the visit, but not its series. */
export const hasMoved = ({ reanchor }: QueuedAction, row: Partial<Row<'jobs'>>): boolean =>
  !!reanchor && reanchor.originalDate !== reanchor.newDate && row.scheduled_date === reanchor.newDate;

const REOPENING: PaymentStatus[] = [...NOTHING_PAID_STATES, 'processing'];

/** Returns undefined if the job has another version, or doesn't meet the change's conditions. */
async function writeOn(
  version: string,
  action: ChangeToSend,
  patch: Update<'jobs'>,
  sender: Sender,
): Promise<Row<'jobs'> | undefined> {
  const { entityId, onlyIf = always } = action;
  const columns = { ...patch, ...(await presentLines(version, action, patch, sender)) };
  const key = { id: entityId, user_id: sender.businessId, updated_at: version };
  let update = onlyIf(where(updateJobsWith(sender.client, columns), key));
  // A Done can't be undone once the job is paid. A skip can.
  if (patch.status === 'pending') {
    update = update.or(`status.neq.completed,payment_status.not.in.(${SETTLED_STATES.join()})`);
  }
  const takesMoneyBack = isOneOf(REOPENING, patch.payment_status) || patch.paid_at === null;
  if (takesMoneyBack) update = update.notIn('payment_status', SETTLED_STATES);
  const [row] = await sender.ask(update.select());
  return row;
}

/** The change's lines, merged with the visit's present lines. The phone may not know their latest prices. */
async function presentLines(
  version: string,
  { entityId, seen = {} }: QueuedAction,
  patch: Update<'jobs'>,
  sender: Sender,
): Promise<Update<'jobs'>> {
  if (!LINES.some((column) => column in patch && column in seen)) return {};
  const lines = await sender.ask(
    sender.client.rpc('lines_with_change', {
      p_job_id: entityId,
      p_version: version,
      p_seen: seen as Json,
      p_change: patch as Json,
    }),
  );
  return fieldsOf(lines);
}

/**
 * Whether the row already has a part of the patch, and nobody has changed the rest. For example, `recordWork` saves the
 * work before the edits.
 */
function isPartlyApplied(row: Row<'jobs'>, patch: Update<'jobs'>, seen: QueuedAction['seen'] = {}): boolean {
  if (row.archived) return false;
  // A visit that somebody has done or skipped stays on its day.
  if (patch.scheduled_date && !patch.status && isOneOf(['completed', 'skipped'], row.status)) return false;
  const columns = Object.keys(patch) as (keyof Update<'jobs'>)[];
  const left = columns.filter((column) => !isSameColumnValue(column, row[column], patch[column]));
  // Anything but a note could change what was already billed or paid.
  const hasMoney = row.invoice_id || row.paid_at || row.stripe_payment_intent_id;
  if (hasMoney && left.some((column) => column !== 'notes')) return false;
  return (
    left.every((column) => column in seen && isSameColumnValue(column, row[column], seen[column])) &&
    columns.some(
      (column) =>
        column in seen && !left.includes(column) && !isSameColumnValue(column, seen[column], patch[column]),
    )
  );
}

/**
 * Whether the client has paid since the change marked the visit as invoiced or being paid, and the row already has the
 * rest of the change.
 */
const isPaidSince = (row: Row<'jobs'>, { payment_status, ...rest }: Update<'jobs'>): boolean =>
  isOneOf(['invoiced', 'processing'], payment_status) &&
  isOneOf(PAID_STATES, row.payment_status) &&
  hasPatchValues(row, rest);

/** Whether the visit was billed or paid after the member had moved it. */
const hasNewMoney = (
  row: Row<'jobs'>,
  { paymentStatus, invoiceId }: MoveGuard,
  movesSeries: boolean,
): boolean =>
  row.payment_status !== paymentStatus ||
  row.invoice_id !== invoiceId ||
  (movesSeries && !!(row.paid_at || row.stripe_payment_intent_id));
