/*
 * Takes a quote from the wizard down one of two roads: saved as a draft with a site visit still to
 * plan, or on to its delivery. Both read their state from the wizard's store and put the outcome
 * back there, as a new step, a quote stage or a notice. `createdQuote` links them: a draft saved
 * for a visit stays in the store and is the one that `sendQuoteNow` hands over.
 */
import { getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { sumLines } from '@/invoicing/lines/lineItems';
import { mayBeOnline } from '@/core/connection';
import { firstDayStep } from '../stepOrder';
import type { Wizard } from '../types';
import { saveQuoteForVisit, showFailure } from './createQuote';
import { handleQuoteDelivery } from './delivery';
import type { SavedQuote } from './quoteData';
import { runWithZeroQuoteConfirmation } from '@/invoicing/quotes/zeroQuote';

/** Saves the quote as a draft, once, and goes on to find a day for the visit. Never fails. */
export async function startSiteVisit(w: Wizard): Promise<void> {
  const { client, siteVisitBusy, createdQuote } = w.store.get();
  // `saveForVisit` sets `siteVisitBusy` before its first await, so a second tap can't get past
  // this check while the first is saving.
  if (!client || siteVisitBusy) return;
  w.store.set({ bannerNotice: null });
  // Choosing the visit again reuses the stored draft, so no second quote is saved.
  const quote = createdQuote ?? (await saveForVisit(w, client.id));
  if (!quote) return;
  w.store.set({
    createdQuote: quote,
    siteVisit: { quoteId: quote.id, invoiceNumber: quote.invoiceNumber },
    selectedQuoteId: null,
    stepMessage: null,
    quoteStage: null,
    step: firstDayStep(w),
  });
}

/** Returns null after telling the owner why it failed. */
async function saveForVisit(w: Wizard, clientId: string): Promise<SavedQuote | null> {
  w.store.set({ siteVisitBusy: true });
  try {
    if (!(await mayBeOnline())) {
      w.store.set({ bannerNotice: t('siteVisit.needsConnection') });
      return null;
    }
    const quote = await saveQuoteForVisit(w, clientId);
    logger.logEvent('quote_site_visit_draft_saved');
    return quote;
  } catch (failure) {
    showFailure(w, failure, 'quickAdd.failedToCreateQuote');
    return null;
  } finally {
    w.store.set({ siteVisitBusy: false });
  }
}

/** Opens the delivery step, or hands the draft to `onQuoteDraftReady`. Never fails. */
export async function sendQuoteNow(w: Wizard): Promise<void> {
  w.store.set({ bannerNotice: null, siteVisit: null });
  const { lines, createdQuote } = w.store.get();
  const { onQuoteDraftReady, country } = w.props;
  if (!onQuoteDraftReady) {
    // The delivery stage opens only from the callback, and an empty `country` falls back to the
    // cached one.
    await runWithZeroQuoteConfirmation(true, sumLines(lines), country || getCachedCountry(), () =>
      w.store.set({ quoteStage: 'delivery' }),
    );
    return;
  }
  if (!createdQuote) return handleQuoteDelivery(w, 'update_only');
  try {
    await onQuoteDraftReady(createdQuote.id);
  } catch (failure) {
    showFailure(w, failure, 'quotes.couldNotLoad');
  }
}
