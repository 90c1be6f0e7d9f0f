import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { dayAndMonth } from '@/i18n/dates';
import { fetchQuoteBookings } from '@/invoicing/quotes/quoteBookings';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import { stopWith, type Verdict } from './stage';

const STATUS_MS = 8000;

/** Stops if the quote is booked already. */
export async function checkQuote(w: Wizard, { businessId, quoteId }: Booking): Promise<Verdict> {
  if (!quoteId) return 'go on';
  try {
    const { bookings, supported } = await fetchQuoteBookings(businessId, [quoteId]);
    const booked = bookings.get(quoteId);
    // If an earlier attempt has saved this very booking, the insert finds it.
    if (booked && booked.jobId !== w.store.get().bookingId) {
      return stopWith(w, 'quickAdd.quoteAlreadyBooked', { date: dayAndMonth(booked.scheduledDate) });
    }
    const isUsed = !supported && (await isVoid(businessId, quoteId));
    return isUsed ? stopWith(w, 'quickAdd.quoteAlreadyBookedElsewhere') : 'go on';
  } catch {
    return stopWith(w, 'quickAdd.quoteBookingCheckFailed');
  }
}

/** Where jobs can't name their quote, a booked quote is void. */
async function isVoid(businessId: string, quoteId: string): Promise<boolean> {
  const quote = await dataOf(
    getClient().from('invoices').select('status').eq('id', quoteId).eq('user_id', businessId).maybeSingle(),
    STATUS_MS,
  );
  return quote?.status === 'void';
}
