import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { dayAndMonth } from '@/i18n/dates';
import { fetchQuoteBookings } from '@/invoicing/quotes/quoteBookings';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import { stopWith, type Verdict } from './stage';

const STATUS_MS = 8000;

/** Stops if the quote is booked already, or can't be checked. */
export async function checkQuote(w: Wizard, { businessId, quoteId }: Booking): Promise<Verdict> {
  if (!quoteId) return 'go on';
  try {
    const { bookings, supported } = await fetchQuoteBookings(businessId, [quoteId]);
    const booked = bookings.get(quoteId);
    // If the quote's job has this booking's own id, an earlier attempt has saved it. That is no reason to stop.
    if (booked && booked.jobId !== w.store.get().bookingId) {
      return stopWith(w, 'quickAdd.quoteAlreadyBooked', { date: dayAndMonth(booked.scheduledDate) });
    }
    const isUsed = !supported && (await checkVoid(businessId, quoteId));
    return isUsed ? stopWith(w, 'quickAdd.quoteAlreadyBookedElsewhere') : 'go on';
  } catch {
    return stopWith(w, 'quickAdd.quoteBookingCheckFailed');
  }
}

/** If the database can't link jobs to quotes, booking a quote voids it. */
async function checkVoid(businessId: string, quoteId: string): Promise<boolean> {
  const quote = await dataOf(
    getClient().from('invoices').select('status').eq('id', quoteId).eq('user_id', businessId).maybeSingle(),
    STATUS_MS,
  );
  return quote?.status === 'void';
}
