import { confirmDialog, toastError } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { isSeasonOffer } from '@/invoicing/quoteRules';
import { voidUnbookedQuote } from '@/invoicing/quotes/quoteBookings';
import { askQuoteRemoval, removeSiteVisit } from '../quoteRemoval';
import { fetchQuoteVisits, type QuoteVisit } from '../quoteVisits';
import { sendQuoteByEmail, resendQuoteWithNewDate } from '../sendQuoteByEmail';
import { unapproveQuote } from '../takeBackData';
import type { QuoteList } from './quoteList';
import type { ListedQuote } from './quoteListData';

// Each action shows its own errors, never throws, and returns whether the list must be read again.

function refuse(reason: TextKey): false {
  toastError(t(reason));
  return false;
}

/** `openBooking` leads to the client's page, which books the work. */
export function scheduleQuote(
  quote: ListedQuote,
  list: QuoteList,
  openBooking: (clientId: string) => void,
): boolean {
  if (!quote.client_id) return false;
  if (list.areBookingsUnread || (list.arePlansUnread && isSeasonOffer(quote))) {
    toastError(t('common.connectionRetry'));
    return true;
  }
  if (list.needingReview.has(quote.id)) return refuse('client.quoteNeedsReview');
  if (!list.bookings.has(quote.id)) openBooking(quote.client_id);
  return false;
}

export const sendQuote = async (quote: ListedQuote): Promise<boolean> =>
  quote.share_token ? sendQuoteByEmail(quote, t('quotes.resendError')) : refuse('quotes.noShareLink');

export async function sendWithNewDate(quote: ListedQuote, { profile }: QuoteList): Promise<boolean> {
  await resendQuoteWithNewDate(quote, quote.clients?.name, profile?.default_quote_valid_days);
  // Reload even if nothing was written: the client may have accepted the quote meanwhile.
  return true;
}

export async function revertQuote(businessId: string, quote: ListedQuote): Promise<boolean> {
  const isSure = await confirmDialog({
    title: t('quotes.revertPending'),
    message: t('quotes.revertConfirmBody', {
      name: quote.clients?.name || t('quotes.thisClientFallback'),
      number: quote.invoice_number ?? '',
    }),
    confirmText: t('quotes.revertButton'),
  });
  if (!isSure) return false;
  try {
    return (await unapproveQuote(quote.id, businessId)) || refuse('quotes.couldNotRevert');
  } catch {
    return refuse('quotes.revertError');
  }
}

export async function voidQuote(
  businessId: string,
  quote: ListedQuote,
  listedVisit?: QuoteVisit,
): Promise<boolean> {
  const visit =
    listedVisit?.state === 'booked' ? await visitNow(businessId, quote.id, listedVisit) : undefined;
  const removal = await askQuoteRemoval(visit, {
    title: t('quotes.voidQuote'),
    message: t('quotes.voidConfirm', { number: quote.invoice_number ?? '' }),
    confirmText: t('quotes.voidButton'),
  });
  if (removal === 'cancel') return false;
  const outcome = await voidUnbookedQuote(quote.id, businessId).catch(() => null);
  if (!outcome) return refuse('quotes.voidError');
  if (outcome === 'changed') toastError(t('quotes.voidChanged'));
  else if (visit && removal === 'both') await removeSiteVisit(visit);
  return true;
}

/** Reads the site visit again, as it must not be deleted if it is done by now. Returns `listed` if the read fails. */
const visitNow = (businessId: string, quoteId: string, listed: QuoteVisit) =>
  fetchQuoteVisits(businessId, [quoteId]).then(
    ({ visits }) => visits.get(quoteId),
    () => listed,
  );
