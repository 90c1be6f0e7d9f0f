import type { QuoteToBook } from '@/booking/types';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { askQuoteRemoval, removeSiteVisit } from '@/payments/quotes/quoteRemoval';
import { fetchQuoteVisits } from '@/payments/quotes/quoteVisits';
import { unapproveQuote, voidQuoteWithSeason } from '@/payments/quotes/takeBackData';
import { firstVisitRefusal } from '@/seasonal/screen/offerActions';
import { quoteForBooking } from '@/seasonal/quoteForBooking';
import type { ClientQuote } from '../data/types';

// Each action shows its own error.

/** The quote for the booking wizard. If it can't be booked, tells the user why and returns null. */
export async function prepareQuoteBooking(
  businessId: string,
  quote: ClientQuote,
): Promise<QuoteToBook | null> {
  const booking = quoteForBooking(quote, getCachedCountry());
  const refusal = booking ? await whyNotBooked(businessId, booking) : t('client.quoteNeedsReview');
  if (!refusal) return booking;
  toastError(refusal);
  return null;
}

async function whyNotBooked(businessId: string, { id, seasonalTerms }: QuoteToBook): Promise<string | null> {
  if (!seasonalTerms) return null;
  try {
    const refusal = await firstVisitRefusal(businessId, id, seasonalTerms.start_date);
    return refusal && t(refusal);
  } catch (failure) {
    return humanizeDbError(failure, t('common.connectionRetry'));
  }
}

/** Asks the user, removes the client's acceptance, and returns whether that worked. */
export async function revertQuote(businessId: string, quoteId: string): Promise<boolean> {
  const isSure = await confirmDialog({
    title: t('quotes.revertTitle'),
    message: t('quotes.revertBody'),
    confirmText: t('quotes.revertConfirm'),
  });
  if (!isSure) return false;
  try {
    if (await unapproveQuote(quoteId, businessId)) return true;
    toastError(t('quotes.couldNotRevert'));
  } catch (failure) {
    toastError(humanizeDbError(failure, t('quotes.revertError')));
  }
  return false;
}

/** Asks the user, voids the quote, and returns whether that worked. */
export async function deleteQuote(businessId: string, quoteId: string): Promise<boolean> {
  // If the quote's site visit can't be read, only the quote is deleted. The user can delete the visit in the day's run.
  const found = await fetchQuoteVisits(businessId, [quoteId]).catch(() => null);
  const visit = found?.visits.get(quoteId);
  const removal = await askQuoteRemoval(visit, {
    title: t('quotes.deleteQuote'),
    message: t('quotes.deleteBody'),
    confirmText: t('common.delete'),
  });
  if (removal === 'cancel') return false;
  try {
    await voidQuoteWithSeason(quoteId, businessId);
  } catch (failure) {
    toastError(humanizeDbError(failure, t('quotes.deleteFailed')));
    return false;
  }
  if (visit && removal === 'both') await removeSiteVisit(visit);
  return true;
}
