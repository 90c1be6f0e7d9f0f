import { getInvoiceViewUrl } from '@/app/site/invoiceLinks';
import { canBookQuote, canEditQuote, canRevertQuote } from '@/invoicing/quoteRules';
import type { QuoteBooking } from '@/invoicing/quotes/quoteBookings';
import { isQuoteExpired } from '@/invoicing/quotes/quoteValidity';
import type { QuoteVisit } from '../quoteVisits';
import type { FoundQuotes, ListedQuote } from './quoteListData';

/** The quotes screen's data. The maps and the set are keyed by quote id. */
export interface QuoteList {
  quotes: ListedQuote[];
  profile: FoundQuotes['profile'];
  bookings: ReadonlyMap<string, QuoteBooking>;
  visits: ReadonlyMap<string, QuoteVisit>;
  needingReview: ReadonlySet<string>;
  /** The last load couldn't read `bookings`, so it may lack a booking. */
  areBookingsUnread: boolean;
  /** The last load couldn't read `needingReview`. */
  arePlansUnread: boolean;
}

export const NO_QUOTES: QuoteList = {
  quotes: [],
  profile: null,
  bookings: new Map(),
  visits: new Map(),
  needingReview: new Set(),
  areBookingsUnread: false,
  arePlansUnread: false,
};

/**
 * The list after a load. Parts that couldn't be read stay as they were, except site visits: an outdated one could be
 * deleted by mistake.
 */
export const listAfter = (before: QuoteList, found: FoundQuotes): QuoteList => ({
  quotes: found.quotes,
  profile: found.profile ?? before.profile,
  bookings: found.bookings ?? before.bookings,
  visits: found.visits ?? NO_QUOTES.visits,
  needingReview: found.needingReview ?? before.needingReview,
  areBookingsUnread: !found.bookings,
  arePlansUnread: !found.needingReview,
});

const GROUPS = ['accepted', 'pending', 'notSent', 'voided'] as const;
export type QuoteGroup = (typeof GROUPS)[number];

/** The groups that hold quotes, as a `SectionList` takes them. */
export const groupQuotes = ({ quotes, bookings }: QuoteList) =>
  GROUPS.map((key) => ({
    key,
    data: quotes.filter((quote) => groupOf(quote, bookings.get(quote.id)) === key),
  })).filter(({ data }) => data.length > 0);

/** Null if the quote's work is done, or the quote was paid: nothing is left to follow up. */
function groupOf(quote: ListedQuote, booking?: QuoteBooking): QuoteGroup | null {
  if (canBookQuote(quote)) return booking?.state === 'done' ? null : 'accepted';
  if (quote.status === 'sent') return 'pending';
  if (quote.status === 'draft') return 'notSent';
  return quote.status === 'void' ? 'voided' : null;
}

export const canSchedule = (quote: ListedQuote, { bookings, needingReview }: QuoteList): boolean =>
  canBookQuote(quote) && !bookings.has(quote.id) && !needingReview.has(quote.id);

export type QuoteAction =
  | 'view'
  | 'schedule'
  | 'edit'
  | 'resendNewDate'
  | 'send'
  | 'viewClient'
  | 'revert'
  | 'void';

/** What a quote's sheet offers, in its order. */
export function actionsFor(quote: ListedQuote, list: QuoteList, today: string): QuoteAction[] {
  const { status } = quote;
  const isBooked = list.bookings.has(quote.id);
  const isExpired = isQuoteExpired(quote, today);
  const offers: [QuoteAction, boolean][] = [
    ['view', !!getInvoiceViewUrl(quote)],
    ['schedule', canSchedule(quote, list)],
    ['edit', canEditQuote(quote)],
    ['resendNewDate', isExpired],
    ['send', status !== 'void' && !quote.accepted_at && !isExpired],
    ['viewClient', !!quote.client_id],
    ['revert', canRevertQuote(quote) && !isBooked],
    ['void', (status === 'draft' || status === 'sent') && !isBooked && !list.areBookingsUnread],
  ];
  return offers.filter(([, isOffered]) => isOffered).map(([action]) => action);
}
