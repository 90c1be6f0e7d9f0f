import { getClient } from '@/core/backend/state';
import { dataOf, generateLocalUuid, isDuplicateKey, withTimeout } from '@/core/net';
import { canWait } from '@/core/offline/canWait';
import { tellIfSavedDifferently } from '@/core/offline/landedJob';
import { insertJobOnline } from '@/jobs/writes/writeOnline';
import { isMissingOriginQuoteColumn, quoteBookingRefusal } from '@/invoicing/quotes/quoteBookings';
import { keepDraft } from '../opening/draftSaving';
import type { Wizard } from '../types';
import { type Booking, jobRow } from './booking';
import { isUnanswered } from './failures';
import type { Placement } from './placement';
import { queueUnanswered } from './queueing';
import type { BookingWritten } from './receipt';
import { RECORD_MS } from './savedBooking';

/**
 * Gives the booking a new id if its service has changed since the last attempt: that attempt's job may be saved under
 * the old id. The draft is saved before the job is sent.
 */
export async function renewJobIdForOtherWork(w: Wizard, { job }: Booking): Promise<void> {
  const { sentService } = w.store.get();
  const isOtherWork = sentService !== null && sentService !== job.service_type;
  w.store.set({ sentService: job.service_type, ...(isOtherWork && { bookingId: generateLocalUuid() }) });
  await withTimeout(keepDraft(w), RECORD_MS).catch(() => {});
}

/** Inserts the job under the booking's id. If this fails but may succeed later, queues the job and returns "stop". */
export async function writeNewJob(
  w: Wizard,
  booking: Booking,
  place: Placement,
): Promise<BookingWritten | 'stop'> {
  try {
    return await insertOnce(w, booking, place);
  } catch (failure) {
    const refusal = quoteBookingRefusal(failure);
    if (refusal || !(isUnanswered(failure) || canWait(failure))) throw refusal ?? failure;
    return queueUnanswered(w, booking);
  }
}

async function insertOnce(w: Wizard, booking: Booking, place: Placement): Promise<BookingWritten> {
  const jobId = w.store.get().bookingId;
  try {
    return { jobId, quoteLinked: await insertRow(booking, jobId, place.sortOrder) };
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    const landed = await fetchJob(booking.businessId, jobId);
    if (!landed) throw failure;
    if (isSameWork(landed, booking)) {
      tellIfSavedDifferently(landed, booking.job);
      const quoteLinked = landed.origin_quote_id === booking.quoteId;
      return { jobId, quoteLinked, landedOn: landed.scheduled_date ?? booking.date };
    }
    // An earlier attempt saved a job under this id. That job was deleted since, or is for other work.
    w.store.set({ bookingId: generateLocalUuid() });
    return insertOnce(w, booking, place);
  }
}

/** Returns whether the row has its quote's id. */
async function insertRow(booking: Booking, jobId: string, sortOrder: number): Promise<boolean> {
  const row = jobRow(booking, jobId, sortOrder);
  try {
    await insertJobOnline(row);
    return !!booking.quoteId;
  } catch (failure) {
    if (!booking.quoteId || !isMissingOriginQuoteColumn(failure)) throw failure;
    return insertRow({ ...booking, quoteId: null }, jobId, sortOrder);
  }
}

const fetchJob = (businessId: string, jobId: string) =>
  dataOf(getClient().from('jobs').select('*').eq('id', jobId).eq('user_id', businessId).maybeSingle());

type StoredJob = NonNullable<Awaited<ReturnType<typeof fetchJob>>>;

const isSameWork = (stored: StoredJob, { job }: Booking): boolean =>
  !stored.archived && stored.client_id === job.client_id && stored.service_type === job.service_type;
