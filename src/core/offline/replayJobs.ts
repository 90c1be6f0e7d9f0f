import { longToast } from '@/core/dialogs';
import type { Json, Row, Update } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { logger } from '@/core/logging/logger';
import { DataError, isDuplicateKey, isOfflineFailure } from '@/core/net';
import { isOneOf, NOTHING_PAID_STATES, SETTLED_STATES, type PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import { where } from '../edits';
import { tellOfVoidedInvoices } from '../voidedInvoices';
import { hasPatchValues, isSameColumnValue } from './compare';
import { type AddConditions, updateJobsWith } from './jobsUpdate';
import { tellIfSavedDifferently } from './landedJob';
import {
  marksDone,
  hasOnlyWork,
  type MoveGuard,
  type QueuedAction,
  type TimerGuard,
  workColumnsIn,
} from './queue';
import { LINES } from './settle';
import { stripServerOwnedPayment, toServerJobInsert, toServerJobUpdate } from './shapes';
import type { Sender } from './sender';
import { replaySteps } from './steps';

/** A change of a job, from the queue or straight from a tap. */
interface ChangeToSend extends QueuedAction {
  /** The conditions that the job must meet. Set only for taps, which are sent at once. */
  onlyIf?: AddConditions;
  /** Sends the tap again if others have changed the job meanwhile. It overwrites only its own columns. */
  wins?: boolean;
}

const HORIZON_DAYS = 56;

/** What became of a sent change, with the row as far as it is known. Errors are thrown instead. */
export type Sent =
  /** The row has the change, so later changes of the job build on it. */
  | {
      result: 'saved';
      row: Partial<Row<'jobs'>>;
      /** Nobody else had changed the row since the member saw it. */
      wasAsKnown?: boolean;
      /**
       * Others had changed the row before this change was saved. A later change by the member gets the row's new
       * version only if its `seen` still matches the row.
       */
      wasChanged?: boolean;
      movedFrom?: string | null;
    }
  | {
      /**
       * "over": nothing is left to send, but later changes can't build on it. "conflict": the row has changed since, is
       * gone, or must not change any more, so the change is usually dropped and its member told.
       */
      result: 'over' | 'conflict';
      /** Null when it is gone. */
      row?: Partial<Row<'jobs'>> | null;
    };

/** The change is saved, but a follow-up step has failed. */
export class FollowUpFailed extends Error {
  readonly row: Partial<Row<'jobs'>>;
  /** The failed step runs only on this phone: the backend has refused nothing. */
  readonly isOnPhone: boolean;

  constructor(cause: unknown, row: Partial<Row<'jobs'>>, isOnPhone = false) {
    super('', { cause });
    this.row = row;
    this.isOnPhone = isOnPhone;
  }
}

/** The errors if only the server may make the change, or if the member may no longer change the job. */
const NOT_ALLOWED =
  /(job|invoice)_stripe_columns_server_only|job_payment_status_server_only|crew_job_change_not_allowed/;

/** Throws if another attempt may succeed. */
export async function replayJobAction(action: QueuedAction, sender: Sender): Promise<Sent> {
  try {
    const sent = await senders[action.op](action, sender);
    if (sent.row) await finish(action, sent, sent.row);
    return sent;
  } catch (failure) {
    if (NOT_ALLOWED.test((failure as Error).message)) return { result: 'conflict' };
    throw failure;
  }
}

/** What the phone has to do once a job is saved. */
async function finish(action: QueuedAction, sent: Sent, row: Partial<Row<'jobs'>>): Promise<void> {
  const { entityId, op, reanchor, bushNoteId } = action;
  const steps = replaySteps();
  try {
    if (op === 'CREATE' && row.id && row.id !== entityId) await steps.remapQueuedPhotoJobId(entityId, row.id);
    const isConflict = sent.result === 'conflict';
    if (reanchor && !row.seasonal_plan_id && (!isConflict || hasMoved(action, row))) {
      await steps.queueReanchor({
        ...reanchor,
        jobId: row.id ?? reanchor.jobId,
        originalDate: (sent.result === 'saved' && sent.movedFrom) || reanchor.originalDate,
        // Copy only the new day to the series: the visit's other values may be somebody else's.
        ...(isConflict && { changed: ['scheduled_date'] }),
      });
    }
    if (op === 'CREATE' && bushNoteId) await steps.deleteNote(bushNoteId);
  } catch (failure) {
    throw new FollowUpFailed(failure, row, true);
  }
}

/** An earlier attempt has moved the visit, but not its series. */
const hasMoved = ({ reanchor }: QueuedAction, row: Partial<Row<'jobs'>>): boolean =>
  !!reanchor && reanchor.originalDate !== reanchor.newDate && row.scheduled_date === reanchor.newDate;

const senders = {
  SEASONAL_COMPLETE: completeSeasonalVisit,
  CREATE: createJob,
  UPDATE: updateJob,
  DELETE: deleteJob,
};

const readJob = (sender: Sender, column: 'id' | 'recurrence_source_id', value: string) =>
  sender.ask(
    sender.client.from('jobs').select('*').eq(column, value).eq('user_id', sender.businessId).maybeSingle(),
  );

/** Returns the row that was just saved. If reading it fails, the change is sent again, which does no harm. */
async function readSaved(id: string, sender: Sender): Promise<Sent> {
  const row = await readJob(sender, 'id', id);
  return row ? { result: 'saved', row } : { result: 'over', row };
}

async function completeSeasonalVisit(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, payload, baseUpdatedAt, startedAt } = action;
  const answer = await sender.ask(
    sender.client.rpc('complete_seasonal_visit', {
      p_job_id: entityId,
      p_user_id: sender.businessId,
      p_completed_at: payload.completed_at as string,
      p_version: baseUpdatedAt,
      p_started_at: startedAt,
    }),
  );
  if (fieldsOf(answer).success !== true) return { result: 'conflict' };
  return readSaved(entityId, sender);
}

async function createJob(action: QueuedAction, sender: Sender): Promise<Sent> {
  const job = toServerJobInsert(action.payload, action.businessId ?? sender.businessId);
  const twin = await findTwin(job, action, sender);
  const { row, wasAsKnown } = twin ? { row: twin, wasAsKnown: false } : await insertJob(job, action, sender);
  if (job.frequency) {
    await sender
      .ask(
        sender.client.rpc('ensure_job_recurrence_horizon', {
          p_job_id: row.id,
          p_horizon_days: HORIZON_DAYS,
        }),
      )
      .catch((failure) => {
        throw new FollowUpFailed(failure, row);
      });
  }
  // The row is archived if the visit was deleted or its series has ended meanwhile. The result "over" keeps later
  // changes from building on it. So if the member has already marked the visit as done, that change becomes a conflict,
  // and the member is told.
  return row.archived ? { result: 'over', row } : { result: 'saved', row, wasAsKnown };
}

/** Two bookings for the same client and day are the same visit if these columns are equal. */
const BOOKED = [
  'service_type',
  'price',
  'notes',
  'frequency',
  'property_id',
  'fixed_start_time',
  'extra_items',
  'unit_line_items',
] as const;

/**
 * Another phone's visit can replace this phone's unfinished booking only if it also has the booking's values in these
 * columns. Otherwise, the booking's running timer or its assigned member would be lost.
 */
const BEGUN = ['started_at', 'assigned_to', 'helper_id'] as const;

/**
 * The same visit, if another phone has booked it while this booking waited: perhaps two people noted the client's wish.
 * Booked twice, it would be billed twice.
 */
async function findTwin(
  job: ReturnType<typeof toServerJobInsert>,
  { payload, sentAt, bookedHere }: QueuedAction,
  sender: Sender,
): Promise<Row<'jobs'> | undefined> {
  const { client_id, scheduled_date, status, payment_status = 'unpaid' } = job;
  const isFromElsewhere = job.recurrence_source_id || job.origin_quote_id || job.quote_visit_id;
  if (!client_id || !scheduled_date || !sentAt || isFromElsewhere || payment_status !== 'unpaid') return;
  const others = await sender.ask(
    sender.client
      .from('jobs')
      .select('*')
      .match({ user_id: sender.businessId, client_id, scheduled_date, archived: false })
      .in('status', ['pending', 'completed'])
      .gt('created_at', payload.created_at as string)
      .lt('created_at', sentAt),
  );
  const isDoneHere = status === 'completed';
  const columns = [...BOOKED, ...(isDoneHere ? [] : BEGUN.filter((column) => job[column]))];
  const twin = others.find(
    (other) =>
      // Two equal bookings on one phone are intended.
      !bookedHere?.includes(other.id) &&
      columns.every((column) => isSameColumnValue(column, other[column], job[column])),
  );
  return twin && isDoneHere ? completeChangedJob(sender, twin.id, null, job) : twin;
}

async function insertJob(
  job: ReturnType<typeof toServerJobInsert>,
  { actionId, entityId }: QueuedAction,
  sender: Sender,
): Promise<{ row: Row<'jobs'>; wasAsKnown: boolean }> {
  const insert = () => sender.ask(sender.client.from('jobs').insert(job).select().single());
  const isMissingColumn = ({ code, message }: DataError, column: string) =>
    (code === 'PGRST204' || code === '42703') && message.includes(column);
  /** Drops the link to the quote if the backend refuses it. The work matters more than the link. */
  const without =
    (link: 'origin_quote_id' | 'quote_visit_id', isToBlame: (failure: DataError) => boolean) =>
    (failure: unknown) => {
      if (!job[link] || !(failure instanceof DataError) || !isToBlame(failure)) throw failure;
      delete job[link];
      return insert();
    };

  let isBookedElsewhere = false;
  let wasAsKnown = true;
  const row = await insert()
    .catch(without('origin_quote_id', (failure) => isMissingColumn(failure, 'origin_quote_id')))
    .catch(
      without(
        'quote_visit_id',
        (failure) =>
          failure.message.includes('site_visit_quote_invalid') ||
          failure.code === '23503' ||
          isMissingColumn(failure, 'quote_visit_id'),
      ),
    )
    .catch(
      without('origin_quote_id', ({ message }) => {
        isBookedElsewhere = /quote_already_booked|quote_booking_invalid/.test(message);
        return isBookedElsewhere;
      }),
    )
    .catch(async (failure: unknown) => {
      const { recurrence_source_id } = job;
      if (!isDuplicateKey(failure)) throw failure;
      // An earlier attempt has landed, or the server has made this visit of the series itself.
      const existing =
        (await readJob(sender, 'id', entityId)) ??
        (recurrence_source_id && (await readJob(sender, 'recurrence_source_id', recurrence_source_id)));
      if (!existing) throw failure;
      if (existing.id === entityId) tellIfSavedDifferently(existing, job);
      wasAsKnown = existing.id === entityId && existing.updated_at === existing.created_at;
      return existing;
    });
  if (isBookedElsewhere) {
    logger.logEvent('quote_booking_offline_conflict', { actionId });
    longToast(t('quickAdd.quoteBookedOfflineConflict'));
  }
  return { row, wasAsKnown };
}

const REOPENING: PaymentStatus[] = [...NOTHING_PAID_STATES, 'processing'];

/**
 * Copies the visit's earlier changes to its series, before the next change of the visit is sent. After that, it may be
 * too late: the visit may be closed, or have a price that isn't meant for the series.
 */
async function letSeriesFollow(jobId: string, columns: string[]): Promise<void> {
  const unreached = await replaySteps().finishPendingReanchors([jobId], columns);
  if (unreached.length) throw new Error('Network request failed');
}

async function updateJob(action: QueuedAction, sender: Sender): Promise<Sent> {
  await letSeriesFollow(action.entityId, Object.keys(action.payload));
  try {
    return await sendUpdate(action, sender);
  } catch (failure) {
    if (!marksDone(action) || hasOnlyWork(action) || isOfflineFailure(failure)) throw failure;
    // Perhaps only the edit was refused, because of its price or its text. Send the Done without it.
    const sent = await sendUpdate({ ...action, payload: workColumnsIn(action) }, sender);
    if (sent.result === 'saved') throw new FollowUpFailed(failure, sent.row);
    return sent;
  }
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
 * Completes a job that others have changed since the member saw this version. The work was done, even if the job was
 * moved, invoiced, marked done or given to somebody else meanwhile. Returns undefined if the Done no longer counts, for
 * example after a skip.
 */
async function completeChangedJob(
  { client, ask }: Sender,
  id: string,
  version: string | null,
  { started_at, completed_at }: Partial<Pick<Row<'jobs'>, 'started_at' | 'completed_at'>>,
): Promise<Row<'jobs'> | undefined> {
  const [job] = await ask(
    client.rpc('complete_job', {
      p_job_id: id,
      p_version: version,
      p_completed_at: completed_at ?? null,
      p_started_at: started_at,
    }),
  );
  return job;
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

/** Drops the change, but records its times, so that the member is paid for the work. */
async function saveHours(action: QueuedAction, sent: Sent, sender: Sender): Promise<Sent> {
  const { entityId, payload, baseUpdatedAt = null, startedAt } = action;
  const patch = toServerJobUpdate(payload);
  const isTimed = !!(patch.started_at || patch.completed_at);
  // Only new work counts. Typed times have `edited_by`, and a change that undoes a "Done" only restores the job's
  // earlier times.
  if (!isTimed || patch.edited_by || (patch.status && !marksDone(action))) return sent;
  const { started_at = startedAt, completed_at } = patch;
  const [row] = await sender.ask(
    sender.client.rpc('time_changed_job', {
      p_job_id: entityId,
      p_version: baseUpdatedAt,
      p_started_at: started_at ?? null,
      p_completed_at: completed_at ?? null,
    }),
  );
  if (!row) return sent;
  return hasPatchValues(row, patch) ? { result: 'saved', row } : { ...sent, row };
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
  // The rest of the patch could change what was already billed or paid.
  if (row.archived || row.invoice_id || row.paid_at || row.stripe_payment_intent_id) return false;
  // A visit that somebody has done or skipped stays on its day.
  if (patch.scheduled_date && !patch.status && isOneOf(['completed', 'skipped'], row.status)) return false;
  const columns = Object.keys(patch) as (keyof Update<'jobs'>)[];
  const left = columns.filter((column) => !isSameColumnValue(column, row[column], patch[column]));
  return (
    left.every((column) => column in seen && isSameColumnValue(column, row[column], seen[column])) &&
    columns.some(
      (column) =>
        column in seen && !left.includes(column) && !isSameColumnValue(column, seen[column], patch[column]),
    )
  );
}

/** Whether the visit was billed or paid after the member had moved it. */
const hasNewMoney = (
  row: Row<'jobs'>,
  { paymentStatus, invoiceId }: MoveGuard,
  movesSeries: boolean,
): boolean =>
  row.payment_status !== paymentStatus ||
  row.invoice_id !== invoiceId ||
  (movesSeries && !!(row.paid_at || row.stripe_payment_intent_id));

const SET_BY_SEASON = [
  'scheduled_date',
  'frequency',
  'end_after_visits',
  'end_on_date',
  'visit_number',
  'status',
];

/** The backend also moves the season's later visits. Changes of the columns in `SET_BY_SEASON` aren't sent. */
async function moveSeasonVisit(
  { entityId, reanchor }: QueuedAction,
  patch: Update<'jobs'>,
  row: Row<'jobs'>,
  sender: Sender,
): Promise<Sent> {
  const updates = Object.entries(patch).filter(([column]) => !SET_BY_SEASON.includes(column));
  const answer = await sender.ask(
    sender.client.rpc('move_billing_season_visit', {
      p_job_id: entityId,
      p_from_date: row.scheduled_date,
      p_new_date: reanchor!.newDate,
      p_expected_updated_at: row.updated_at,
      p_updates: Object.fromEntries(updates),
    }),
  );
  return fieldsOf(answer).refused === false ? readSaved(entityId, sender) : { result: 'conflict' };
}

async function deleteJob({ entityId, payload, seen }: QueuedAction, sender: Sender): Promise<Sent> {
  await letSeriesFollow(entityId, ['status']);
  const answer = await sender
    .ask(
      sender.client.rpc('archive_job_with_recurrence_scope', {
        p_job_id: entityId,
        p_sweep_future: payload.sweepFuture === true,
        p_seen: seen as Json,
      }),
    )
    .catch((failure: Error) => {
      if (/seasonal_visit_delete_refused/i.test(failure.message)) return { blocked_by_payment: true };
      throw failure;
    });
  const { archived, changed, blocked_by_payment, not_found, sweep_refused, ...invoices } = fieldsOf(answer);
  if (archived === true) {
    tellOfVoidedInvoices(Number(invoices.invoices_voided) || 0);
    if (invoices.invoice_kept === true) longToast(t('jobCard.invoiceKept'), 'error');
    // The later visits stayed, as somebody has done or skipped this visit meanwhile.
    if (sweep_refused === true) return { result: 'conflict', row: null };
    return { result: 'over', row: { id: entityId, archived: true } };
  }
  if (changed === true || blocked_by_payment === true) return { result: 'conflict' };
  if (not_found === true) return { result: 'over' };
  throw new Error('Delete returned an invalid result');
}
