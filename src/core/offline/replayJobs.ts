import { longToast } from '@/core/dialogs';
import type { Database, Json } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { logger } from '@/core/logging/logger';
import { DataError, isDuplicateKey, isOfflineFailure } from '@/core/net';
import { isOneOf, NO_MONEY_STATES, SETTLED_STATES, type PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import { tellOfVoidedInvoices } from '../voidedInvoices';
import { completeChangedJob } from './changedJob';
import { holds, isSame } from './compare';
import { updateJobsWith } from './jobsUpdate';
import { tellIfLandedOtherwise } from './landedJob';
import { isDone, type MoveGuard, type QueuedAction, workIn } from './queue';
import { LINES } from './settle';
import { stripServerOwnedPayment, toServerJobInsert, toServerJobUpdate } from './shapes';
import type { Sender } from './sender';
import { replaySteps } from './steps';

type JobRow = Database['public']['Tables']['jobs']['Row'];
type JobPatch = ReturnType<typeof toServerJobUpdate>;

const HORIZON_DAYS = 56;

/** What became of a change that the backend didn't refuse. */
export interface Sent {
  /** The row has changed since, or must not change any more: the change is dropped and its member is told. */
  isConflict?: boolean;
  /** What the backend holds now, as far as it is known; null when that is nothing. */
  row?: Partial<JobRow> | null;
  /** The change stands in the row, so later changes of the job build on it. */
  stands?: boolean;
  /** Until then the row was as the member knew it: the change is all that is new. */
  wasAsKnown?: boolean;
  /** The version that others had made, to which it has only added the member's times. */
  timedVersion?: string;
  /** In conflict, but an earlier attempt had moved the visit, so its series must follow. */
  hasMoved?: boolean;
  /** The day that the visit was on until now. */
  movedFrom?: string | null;
  /** The backend has moved the series too. */
  isSeriesMoved?: boolean;
}

/** The change is saved, but not all that belongs to it is done. */
export class FollowUpFailed extends Error {
  readonly row: Sent['row'];
  /** The step belongs to this phone: the backend has refused nothing. */
  readonly isOnPhone: boolean;

  constructor(cause: unknown, row: Sent['row'], isOnPhone = false) {
    super('', { cause });
    this.row = row;
    this.isOnPhone = isOnPhone;
  }
}

const MOVE_REFUSALS =
  /seasonal_chain_incomplete|seasonal_move_stale|seasonal_move_invalid|seasonal_visit_delete_refused/;
/** The change is the server's alone, or the job is no longer the crew member's. */
const NOT_ALLOWED =
  /(job|invoice)_stripe_columns_server_only|job_payment_status_server_only|crew_job_change_not_allowed/;

/** Sends a change of a job. It raises what may go better another time. */
export async function replayJobAction(action: QueuedAction, sender: Sender): Promise<Sent> {
  try {
    return await senders[action.op](action, sender);
  } catch (failure) {
    const { message } = failure as Error;
    if (NOT_ALLOWED.test(message) || (action.reanchor && MOVE_REFUSALS.test(message)))
      return { isConflict: true };
    throw failure;
  }
}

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
  if (fieldsOf(answer).success !== true) return { isConflict: true };
  const row = await readJob(sender, 'id', entityId).catch(() => null);
  if (row) return { row, stands: true };
  return { row: { id: entityId, status: 'completed', payment_status: 'prepaid', updated_at: undefined } };
}

async function createJob(action: QueuedAction, sender: Sender): Promise<Sent> {
  const job = toServerJobInsert(action.payload, action.businessId ?? sender.businessId);
  const { row, wasAsKnown } = await insertJob(job, action, sender);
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
  // Its series has ended meanwhile. The member must hear of it if they have worked on the visit.
  return { row, stands: !row.archived, wasAsKnown };
}

async function insertJob(
  job: ReturnType<typeof toServerJobInsert>,
  { actionId, entityId }: QueuedAction,
  sender: Sender,
): Promise<{ row: JobRow; wasAsKnown: boolean }> {
  const insert = () => sender.ask(sender.client.from('jobs').insert(job).select().single());
  const isMissingColumn = ({ code, message }: DataError, column: string) =>
    (code === 'PGRST204' || code === '42703') && message.includes(column);
  /** Drops the link to the quote when it is what the backend refuses. The work counts, not the link. */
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
      if (existing.id === entityId) tellIfLandedOtherwise(existing, job);
      wasAsKnown = existing.id === entityId && existing.updated_at === existing.created_at;
      return existing;
    });
  if (isBookedElsewhere) {
    logger.logEvent('quote_booking_offline_conflict', { actionId });
    longToast(t('quickAdd.quoteBookedOfflineConflict'));
  }
  return { row, wasAsKnown };
}

const REOPENING: PaymentStatus[] = [...NO_MONEY_STATES, 'processing'];

/**
 * Comes before the next change of the visit: a series can't follow one that is closed, deleted or moved on, and it would
 * take over a price that is for that visit alone.
 */
async function letSeriesFollow(jobIds: string[]): Promise<void> {
  const unreached = await replaySteps().finishPendingReanchors(jobIds);
  if (unreached.length) throw new Error('Network request failed');
}

async function updateJob(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, payload: patch } = action;
  await letSeriesFollow(await replaySteps().visitsToFollowFirst(entityId, Object.keys(patch)));
  try {
    const sent = await updateOrComplete(action, sender);
    if (patch.status === 'skipped' && sent.stands) tellOfVoidedInvoices(Number(sent.row?.has_voided_invoice));
    return sent;
  } catch (failure) {
    const payload = workIn(action);
    const hasMore = Object.keys(payload).length < Object.keys(action.payload).length;
    if (!isDone(action) || !hasMore || isOfflineFailure(failure)) throw failure;
    // An edit that is refused, such as a price, must not cost the Done that came with it.
    const { row } = await updateOrComplete({ ...action, payload }, sender);
    throw new FollowUpFailed(failure, row);
  }
}

/** What the job no longer allows as it was made may still count. */
async function updateOrComplete(action: QueuedAction, sender: Sender): Promise<Sent> {
  const sent = await sendUpdate(action, sender);
  const { payload, baseUpdatedAt, timerGuard } = action;
  const isLeftOut = sent.isConflict || (timerGuard && !sent.stands);
  if (!isLeftOut || !baseUpdatedAt) return sent;

  const isWorkAlone = Object.keys(workIn(action)).length === Object.keys(payload).length;
  const isDoneElsewhere = isWorkAlone && sent.row?.status === 'completed';
  // Whoever marked it done need not have been there, so a start or a stop counts as much as a Done.
  if (isDone(action) || (isDoneElsewhere && !payload.status))
    return countWork(action, baseUpdatedAt, sent, isDoneElsewhere, sender);
  return timerGuard ? sent : followSeries(action, baseUpdatedAt, sent, sender);
}

/** The work was done, whatever has become of the job. */
async function countWork(
  action: QueuedAction,
  version: string,
  sent: Sent,
  isDoneElsewhere: boolean,
  sender: Sender,
): Promise<Sent> {
  const times = { started_at: action.startedAt, ...toServerJobUpdate(action.payload) };
  const job = await completeChangedJob(sender, action.entityId, version, times);
  if (!job) return keepHours(action, sent, sender);
  if (isDoneElsewhere) return { row: job, timedVersion: sent.row?.updated_at };
  // The change may hold more than that. Sent again, it goes on from there.
  return sendUpdate(action, sender);
}

/** The visit may have changed only with its series, by the member's own doing: then the change goes on from there. */
async function followSeries(
  action: QueuedAction,
  version: string,
  sent: Sent,
  sender: Sender,
): Promise<Sent> {
  const baseUpdatedAt = await sender.ask(
    sender.client.rpc('version_with_series', { p_job_id: action.entityId, p_version: version }),
  );
  return baseUpdatedAt ? sendUpdate({ ...action, baseUpdatedAt }, sender) : keepHours(action, sent, sender);
}

/** The change is dropped, but whoever has worked is paid for it. */
async function keepHours(action: QueuedAction, sent: Sent, sender: Sender): Promise<Sent> {
  const { entityId, payload, baseUpdatedAt, startedAt } = action;
  const { started_at = startedAt, completed_at } = toServerJobUpdate(payload);
  const isTimed = !!(payload.started_at || payload.completed_at);
  // Typed times, and those that come back with an undone Done, are no work of this moment.
  if (!isTimed || payload.edited_by || (payload.status && !isDone(action))) return sent;
  const [row] = await sender.ask(
    sender.client.rpc('time_changed_job', {
      p_job_id: entityId,
      p_version: baseUpdatedAt!,
      p_started_at: started_at ?? null,
      p_completed_at: completed_at ?? null,
    }),
  );
  if (!row) return sent;
  return holds(row, toServerJobUpdate(payload)) ? { row, stands: true } : { ...sent, row };
}

async function sendUpdate(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, moveGuard, timerGuard, reanchor, baseUpdatedAt } = action;
  await letSeriesFollow([entityId]);
  const patch = await withPresentLines(action, sender);
  const read = () => readJob(sender, 'id', entityId);
  /** Goes on from what an earlier attempt has made of the job. */
  const goOnFrom = async ({ updated_at }: JobRow): Promise<Sent> => ({
    ...(await sendUpdate({ ...action, baseUpdatedAt: updated_at }, sender)),
    wasAsKnown: false,
  });
  let movedFrom: string | null | undefined;

  if (moveGuard || (reanchor && patch.scheduled_date)) {
    const row = await read();
    if (!row) return { isConflict: true, row };
    const hasMoved =
      !!reanchor && reanchor.originalDate !== reanchor.newDate && row.scheduled_date === reanchor.newDate;
    const conflict = { isConflict: true, row, hasMoved };
    // The answer to an earlier attempt got lost.
    if (holds(row, patch)) return { row, stands: true };
    const isFirstAttempt = Date.parse(row.updated_at) === Date.parse(moveGuard?.writtenAt ?? '');
    // The day that the guard names may come from a move that was dropped since: the version tells more.
    if (!baseUpdatedAt || row.updated_at !== baseUpdatedAt) {
      const isOwn = isFirstAttempt || (!hasMoved && canGoOnFrom(row, patch, action.seen));
      return isOwn ? goOnFrom(row) : conflict;
    }
    if (moveGuard && hasNewMoney(row, moveGuard, !!reanchor)) return conflict;
    if (reanchor && row.seasonal_plan_id) return moveSeasonVisit(action, patch, row, sender);
    // Its series still stands where it was before the first attempt.
    if (!isFirstAttempt) movedFrom = row.scheduled_date;
  }
  if (!Object.keys(patch).length) return { row: await read() };

  let update = updateJobsWith(sender.client, patch).eq('id', entityId).eq('user_id', sender.businessId);
  const require = (column: keyof JobRow, value: string | boolean | null | undefined) => {
    if (value !== undefined) update = value === null ? update.is(column, null) : update.eq(column, value);
  };
  if (timerGuard) {
    require('archived', false);
    require('status', 'pending');
    require('started_at', timerGuard.startedAt);
    if (timerGuard.running) require('completed_at', null);
    require('scheduled_date', timerGuard.scheduledDate);
    require('assigned_to', timerGuard.lead);
  } else {
    if (!baseUpdatedAt) {
      console.warn(`[sync] Update ${entityId} has no baseUpdatedAt — marking as conflict`);
      return { isConflict: true };
    }
    require('updated_at', baseUpdatedAt);
    // A skip is taken back also where money came before it.
    if (patch.status === 'pending') {
      update = update.or(`status.neq.completed,payment_status.not.in.(${SETTLED_STATES.join()})`);
    }
    const takesMoneyBack = isOneOf(REOPENING, patch.payment_status) || patch.paid_at === null;
    if (takesMoneyBack) update = update.notIn('payment_status', SETTLED_STATES);
  }

  const [changed] = await sender.ask(update.select());
  if (changed) return { row: changed, stands: true, wasAsKnown: !timerGuard, movedFrom };
  const row = await read();
  if (row && holds(row, patch)) return { row, stands: true };
  if (row && !timerGuard && row.updated_at !== baseUpdatedAt && canGoOnFrom(row, patch, action.seen)) {
    return goOnFrom(row);
  }
  if (!row || !timerGuard) return { isConflict: true, row };
  logger.logEvent('sync_timer_step_dropped', { actionId: action.actionId });
  return { row };
}

/** The columns to write. A new price for all visits, of which the phone hasn't heard, stays beside a line for this one. */
async function withPresentLines(
  { entityId, payload, baseUpdatedAt = null, seen = {} }: QueuedAction,
  sender: Sender,
): Promise<JobPatch> {
  const patch = stripServerOwnedPayment(toServerJobUpdate(payload));
  const columns = LINES.filter((column) => column in patch);
  if (!columns.length || !columns.every((column) => column in seen)) return patch;
  const lines = await sender.ask(
    sender.client.rpc('lines_with_change', {
      p_job_id: entityId,
      p_version: baseUpdatedAt,
      p_seen: seen as Json,
      p_change: patch as Json,
    }),
  );
  return { ...patch, ...fieldsOf(lines) };
}

/**
 * Whether the row has some of the patch already, and else what the phone had seen there: the first of the changes
 * in it was sent at once and has arrived, but its answer got lost.
 */
function canGoOnFrom(row: JobRow, patch: JobPatch, seen: QueuedAction['seen'] = {}): boolean {
  // What is billed or paid may have been so since, at the price and for the work that the row tells.
  if (row.archived || row.invoice_id || row.paid_at || row.stripe_payment_intent_id) return false;
  // It stays on the day on which somebody has done or skipped it.
  if (patch.scheduled_date && !patch.status && isOneOf(['completed', 'skipped'], row.status)) return false;
  const columns = Object.keys(patch) as (keyof JobPatch)[];
  const left = columns.filter((column) => !isSame(column, row[column], patch[column]));
  return (
    left.every((column) => column in seen && isSame(column, row[column], seen[column])) &&
    columns.some(
      (column) => column in seen && !left.includes(column) && !isSame(column, seen[column], patch[column]),
    )
  );
}

/** Whether money hangs on the visit that wasn't there when it was moved. */
const hasNewMoney = (row: JobRow, { paymentStatus, invoiceId }: MoveGuard, movesSeries: boolean): boolean =>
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

/** The backend moves a season's later visits along, and sets what else has changed. */
async function moveSeasonVisit(
  { entityId, reanchor }: QueuedAction,
  patch: JobPatch,
  row: JobRow,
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
  const { refused } = fieldsOf(answer);
  if (refused === true) return { isConflict: true };
  if (refused !== false) throw new Error('seasonal_move_invalid');
  try {
    const moved = await readJob(sender, 'id', entityId);
    return { row: moved ?? undefined, stands: true, isSeriesMoved: true };
  } catch (failure) {
    console.warn('[sync] Atomic seasonal move saved; cache refresh will retry:', failure);
    return { isSeriesMoved: true };
  }
}

async function deleteJob({ entityId, payload, seen }: QueuedAction, sender: Sender): Promise<Sent> {
  await letSeriesFollow([entityId, ...(await replaySteps().visitsToFollowFirst(entityId, ['status']))]);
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
    // A series can't end with a visit that somebody has finished meanwhile: its later visits are still there.
    if (sweep_refused === true) return { isConflict: true, row: null };
    return { row: { id: entityId, archived: true } };
  }
  if (changed === true || blocked_by_payment === true) return { isConflict: true };
  if (not_found === true) return {};
  throw new Error('Delete returned an invalid result');
}
