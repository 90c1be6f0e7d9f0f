import { longToast } from '@/core/dialogs';
import type { Row } from '@/core/database';
import { logger } from '@/core/logging/logger';
import { DataError, isDuplicateKey } from '@/core/net';
import { t } from '@/i18n/messages';
import { isSameColumnValue } from './compare';
import { tellIfSavedDifferently } from './landedJob';
import { completeChangedJob } from './lateWork';
import type { QueuedAction } from './queue';
import { FollowUpFailed, readJob, type Sender, type Sent } from './sender';
import { toServerJobInsert } from './shapes';

/** How far ahead the server books the visits of a series. */
export const HORIZON_DAYS = 56;

export async function sendNewJob(action: QueuedAction, sender: Sender): Promise<Sent> {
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
