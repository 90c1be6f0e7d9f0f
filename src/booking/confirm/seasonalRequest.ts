import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { getBusinessToday } from '@/core/businessDay';
import { seasonalRejectionCopy } from '@/core/dbErrors';
import { toCents } from '@/core/money';
import { dataOf, generateLocalUuid, withTimeout } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { ensureSeasonSetup } from '@/invoicing/setupGate/beforeOffer';
import { fetchBusiness } from '@/core/business';
import { seasonProblemText } from '@/seasonal/format';
import { cadenceDays, computeBillingSchedule, lastVisitDate, seasonProblem } from '@/seasonal/schedule';
import { businessZone, seasonalTerms } from '../derived';
import {
  loadPendingSeasonalBooking,
  NEW_JOB_PLACEHOLDER,
  type PendingSeasonalBooking,
  savePendingSeasonalBooking,
  type SeasonalBooking,
} from '../records/pendingSeasonal';
import { seasonalBookingStartTime, seasonVisitCount } from '../season';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import { BookingError } from './failures';
import { type Placement, plannedOrder } from './placement';
import type { BookingWritten } from './receipt';
import { dropSeasonalRequest, RECORD_MS } from './savedBooking';

export type SeasonalAnswer =
  | { success: true; job_id: string; plan_id: string; quote_linked: boolean }
  | { success: false; reason: string | null };

const Rejected = z.object({
  success: z.literal(false),
  code: z.literal('seasonal_booking_rejected'),
  reason: z.string().nullable().catch(null),
});
const Booked = z.object({ job_id: z.string(), plan_id: z.string(), quote_linked: z.boolean().catch(false) });

/** Can be repeated: for a known request, the server returns its first answer again. */
export async function submitSeasonalRequest({
  requestId,
  booking,
}: PendingSeasonalBooking): Promise<SeasonalAnswer> {
  const answer = await withAuthRetry(() =>
    dataOf(getClient().rpc('create_seasonal_booking', { p_request_id: requestId, p_booking: booking })),
  );
  const rejected = Rejected.safeParse(answer).data;
  if (rejected) return { success: false, reason: rejected.reason };
  const booked = Booked.safeParse(answer).data;
  if (!booked) throw new Error('Invalid response from server');
  return { success: true, ...booked };
}

/** Forgets a refused request. The server remembers its id, so the next try needs another. */
export async function dropRejectedRequest(w: Wizard, { booking, requestId }: PendingSeasonalBooking) {
  await dropSeasonalRequest(w, booking.p_user_id, requestId);
  w.store.set({ bookingId: generateLocalUuid() });
}

export const isSeason = (w: Wizard): boolean => {
  const { seasonal, frequency } = w.store.get();
  return seasonal && !!frequency && seasonVisitCount(w) > 0;
};

/** Books the season on the server. If no answer comes, the request stays on the phone, to be checked later. */
export async function writeSeason(
  w: Wizard,
  booking: Booking,
  place: Placement,
): Promise<BookingWritten | 'stop'> {
  const pending: PendingSeasonalBooking = {
    requestId: w.store.get().bookingId,
    clientName: booking.client.name ?? '',
    booking: seasonOf(w, booking, place),
    orderedJobIds: plannedOrder(place, NEW_JOB_PLACEHOLDER),
    preserveCurrentOrder: place.isUnchecked,
  };
  const unfinished = await withTimeout(loadPendingSeasonalBooking(booking.businessId), RECORD_MS);
  if (unfinished) {
    w.store.set({ pendingSeasonal: unfinished });
    return 'stop';
  }
  if (!(await ensureSeasonSetup(await fetchBusiness(booking.businessId)))) return 'stop';
  await withTimeout(savePendingSeasonalBooking(booking.businessId, pending), RECORD_MS).catch(() => {
    throw new BookingError(t('firstRun.seasonalDraftError'));
  });
  w.store.set({ pendingSeasonal: pending });

  const answer = await submitSeasonalRequest(pending);
  if (answer.success) {
    return { jobId: answer.job_id, quoteLinked: answer.quote_linked, seasonalRequestId: pending.requestId };
  }
  await dropRejectedRequest(w, pending);
  throw new BookingError(seasonalRejectionCopy(answer.reason));
}

/** Throws if the season can't be booked. */
function seasonOf(w: Wizard, booking: Booking, place: Placement): SeasonalBooking {
  const { serviceName, billingDay } = w.store.get();
  const { businessId, client, date, job } = booking;
  const frequency = job.frequency ?? '';
  const visits = seasonVisitCount(w);
  const visitPriceCents = toCents(job.price);
  const bills = computeBillingSchedule(date, billingDay, visits, cadenceDays(frequency), visitPriceCents);
  const lastVisit = lastVisitDate(date, frequency, visits) ?? date;
  const firstJob = firstJobOf(w, booking, place);

  const problem = seasonProblem(
    { ...bills, visits, lastVisit },
    getBusinessToday(),
    date,
    firstJob.end_on_date,
  );
  if (problem) throw new BookingError(seasonProblemText(problem));
  return {
    p_user_id: businessId,
    p_client_id: client.id,
    p_service_type: serviceName,
    p_frequency: frequency,
    p_start_date: date,
    p_visit_price_cents: visitPriceCents,
    p_total_visits: visits,
    p_billing_day: billingDay,
    p_tzid: businessZone(w),
    p_monthly_amount_cents: bills.monthlyAmountCents,
    p_total_payments: bills.totalPayments,
    p_next_billing_date: bills.firstBillingDate,
    p_first_job: firstJob,
  };
}

function firstJobOf(w: Wizard, { job }: Booking, { sortOrder }: Placement): SeasonalBooking['p_first_job'] {
  const { selectedQuoteId, finish } = w.store.get();
  const terms = seasonalTerms(w);
  return {
    ...job,
    ...(terms && { origin_quote_id: selectedQuoteId }),
    sort_order: sortOrder,
    start_time: seasonalBookingStartTime(w),
    end_on_date: terms?.end_date ?? finish,
  };
}
