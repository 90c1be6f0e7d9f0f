import { toDateKey } from '@/core/businessDay';
import { amountWithCents } from '@/core/money';
import { dayAndMonth } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { fromQuote, type WorkItem } from '@/run/cards/workItem';
import type { QuoteBooking } from '@/invoicing/quotes/quoteBookings';
import { formatQuoteDay, isQuoteExpired, normalizeValidUntil } from '@/invoicing/quotes/quoteValidity';
import { canSchedule, type QuoteList } from './quoteList';
import type { ListedQuote } from './quoteListData';

/**
 * A quote's card in the list of quotes. It never hides the price, as crew members can't open that list. `today` is the
 * business's day.
 */
export function quoteCard(quote: ListedQuote, list: QuoteList, today: string): WorkItem {
  const named = { ...quote, client_name: quote.clients?.name, client_address: quote.clients?.address_text };
  const card = fromQuote(named, list.bookings.has(quote.id), false, today);
  return {
    ...card,
    whenText: whenText(quote, list, today),
    amountText: quoteAmountText(quote),
    status: canSchedule(quote, list) ? card.status : { ...card.status, primary: null },
  };
}

export const quoteAmountText = ({ total_amount }: ListedQuote): string | null =>
  total_amount === null ? null : amountWithCents(total_amount);

/** Null if the quote has no last day, or was accepted or voided. */
export function validityText(quote: ListedQuote, today: string): string | null {
  const lastDay = normalizeValidUntil(quote.valid_until);
  if (!lastDay || quote.accepted_at || quote.status === 'void') return null;
  const date = formatQuoteDay(lastDay, getDateLocale(), today);
  return t(isQuoteExpired(quote, today) ? 'quoteExpiry.expiredOn' : 'quoteExpiry.validUntil', { date });
}

function whenText(quote: ListedQuote, { bookings, visits }: QuoteList, today: string): string {
  const visit = visits.get(quote.id);
  if (quote.status === 'draft' && visit?.date) {
    const date = formatQuoteDay(visit.date, getDateLocale(), today);
    return t(visit.state === 'booked' ? 'siteVisit.quoteLabelBefore' : 'siteVisit.quoteLabelAfter', { date });
  }
  return [lastStep(quote, bookings.get(quote.id)), validityText(quote, today)].filter(Boolean).join(' · ');
}

function lastStep({ status, accepted_at, created_at }: ListedQuote, booking?: QuoteBooking): string {
  if (booking?.scheduledDate) return t('quotes.bookedOn', { date: dayAndMonth(booking.scheduledDate) });
  if (accepted_at) return t('quotes.acceptedOn', { date: dayOf(accepted_at) });
  return status === 'sent' ? t('quotes.sent', { date: dayOf(created_at) }) : dayOf(created_at);
}

const dayOf = (moment: string) => dayAndMonth(toDateKey(new Date(moment)));
