import { getBusinessToday } from '@/core/businessDay';
import { toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { generateLocalUuid } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { requiredJobLength } from '@/jobs/fields/lengths';
import { ensureSeasonSetup, ensureTaxSetup } from '@/invoicing/setupGate/beforeOffer';
import { prepareQuote } from '@/invoicing/quotes/prepareQuote';
import type { QuoteValidity } from '@/invoicing/quotes/quoteValidity';
import { snapshotColumns } from '../../../supabase/functions/_shared/invoices/financials';
import { isPlaceUnread, loadChosenPlace } from '../chosenPlace';
import { selectedProperty } from '../derived';
import { clearDraftOfBooking } from '../records/draft';
import type { Wizard } from '../types';
import { plainQuote } from '@/invoicing/quotes/quotePricing';
import {
  loadQuoteParties,
  type QuoteParties,
  saveQuoteDraft,
  type SavedQuote,
  saveValidity,
} from './quoteData';
import { offersSeason, seasonOffer } from './seasonOffer';

export type QuoteWithParties = SavedQuote & QuoteParties;

export const showStatus = ({ store }: Wizard, key: TextKey): void => store.set({ quoteStatusText: t(key) });

/** Shows the failure in the banner, or as a toast if the wizard was closed meanwhile. */
export function showFailure(w: Wizard, failure: unknown, fallbackKey: TextKey): void {
  const message = humanizeDbError(failure, t(fallbackKey));
  if (w.isOpen()) w.store.set({ bannerNotice: message });
  else toastError(message);
}

/** Saves the draft for a site visit. The client doesn't get it yet. */
export async function saveQuoteForVisit(w: Wizard, clientId: string): Promise<SavedQuote> {
  return createQuoteRow(w, await loadParties(w, clientId), null);
}

/**
 * Saves the quote as a draft, before it is sent. If it was already saved for a site visit, its entries aren't written
 * again. Returns null if the owner cancels a question, or was told of a failure.
 */
export async function saveQuote(
  w: Wizard,
  clientId: string,
  validity: QuoteValidity | null,
): Promise<QuoteWithParties | null> {
  const parties = await loadParties(w, clientId);
  const { createdQuote } = w.store.get();
  if (createdQuote) {
    if (!(await prepareQuote(createdQuote.id))) return null;
    if (validity) await saveValidity(parties.profile.id, createdQuote.id, validity);
    return { ...parties, ...createdQuote };
  }
  const profile = await (offersSeason(w) ? ensureSeasonSetup : ensureTaxSetup)(parties.profile);
  if (!profile) return null;
  const settled = { ...parties, profile };
  return { ...settled, ...(await createQuoteRow(w, settled, validity)) };
}

async function loadParties(w: Wizard, clientId: string): Promise<QuoteParties> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error(t('quickAdd.noUser'));
  showStatus(w, 'quickAdd.loadingProfile');
  return loadQuoteParties(businessId, clientId);
}

async function createQuoteRow(w: Wizard, parties: QuoteParties, validity: QuoteValidity | null) {
  const { newQuoteId, bookingId, serviceName, lines, duration, notes } = w.store.get();
  const { profile, client } = parties;
  const offer = offersSeason(w) ? seasonOffer(w, parties) : plainQuote(serviceName, lines, parties);
  if (isPlaceUnread(w)) await loadChosenPlace(w);
  const place = selectedProperty(w);
  const minutes = requiredJobLength(duration);
  const draft = {
    id: newQuoteId,
    user_id: profile.id,
    client_id: client.id,
    type: 'quote' as const,
    status: 'draft' as const,
    issue_date: getBusinessToday(),
    ...snapshotColumns(client),
    invoice_note: notes.trim() || null,
    ...offer,
    // Without these, the accepted quote would be booked at the client's main address, and its length forgotten.
    ...((place || minutes) && {
      quote_meta: {
        ...offer.quote_meta,
        ...(place && { property_id: place.id }),
        ...(minutes && { duration_minutes: minutes }),
      },
    }),
  };
  showStatus(w, 'quickAdd.savingQuote');
  const quote = await saveQuoteDraft(draft, validity);

  // Otherwise a resumed booking could overwrite this quote.
  w.store.set({ newQuoteId: generateLocalUuid() });
  void clearDraftOfBooking(bookingId);
  return quote;
}
