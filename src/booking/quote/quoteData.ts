import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Database } from '@/core/database';
import { isMissingColumnError } from '@/core/dbErrors';
import { dataOf, isDuplicateKey } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import type { QuoteValidity } from '@/invoicing/quotes/quoteValidity';
import { makeShareToken, withInvoiceNumber } from '@/invoicing/invoiceNumbers';

type Tables = Database['public']['Tables'];

export interface QuoteParties {
  profile: Tables['profiles']['Row'];
  client: Tables['clients']['Row'];
}

export interface SavedQuote {
  id: string;
  invoiceNumber: number | null;
  shareToken: string;
}

/** A draft without its number and its token. */
type Draft = Tables['invoices']['Insert'] & { id: string };

const WRITE_MS = 8000;
const TEXT_MARK_MS = 6000;

const invoices = () => getClient().from('invoices');

export async function loadQuoteParties(businessId: string, clientId: string): Promise<QuoteParties> {
  const clients = getClient().from('clients').select('*').eq('user_id', businessId);
  const [profile, client] = await Promise.all([
    fetchBusiness(businessId, 10_000).catch(() => null),
    dataOf(clients.eq('id', clientId).single()).catch(() => null),
  ]);
  if (!profile) throw new Error(t('quickAdd.couldNotLoadProfile'));
  if (!client) throw new Error(t('quickAdd.couldNotLoadClient'));
  return { profile, client };
}

/** Can be repeated with the same id. If the backend has no columns for the validity, it is left out. */
export async function saveQuoteDraft(draft: Draft, validity: QuoteValidity | null): Promise<SavedQuote> {
  try {
    return await writeDraft({ ...draft, valid_until: null, valid_days: null, ...validity });
  } catch (failure) {
    if (!isMissingColumnError(failure)) throw failure;
    return writeDraft(draft);
  }
}

async function writeDraft(draft: Draft): Promise<SavedQuote> {
  try {
    return await withAuthRetry(() => withInvoiceNumber(draft.user_id, (number) => insert(draft, number)));
  } catch (failure) {
    // An earlier attempt may have saved the draft, though its answer got lost.
    const isKnown = isDuplicateKey(failure);
    const landed = isKnown && (await writeOverLanded(draft));
    if (!landed) throw failure;
    return landed;
  }
}

async function insert(draft: Draft, invoiceNumber: number): Promise<SavedQuote> {
  const shareToken = makeShareToken();
  const row = { ...draft, invoice_number: invoiceNumber, share_token: shareToken };
  const { id } = await dataOf(invoices().insert(row).select('id').single());
  return { id, invoiceNumber, shareToken };
}

/** Overwrites the draft. It keeps its number, so that no number is skipped. */
async function writeOverLanded(draft: Draft): Promise<SavedQuote | null> {
  const write = invoices().update(draft).eq('id', draft.id).eq('status', 'draft');
  const landed = await dataOf(write.select('invoice_number, share_token').maybeSingle());
  if (!landed?.share_token) return null;
  return { id: draft.id, invoiceNumber: landed.invoice_number, shareToken: landed.share_token };
}

export async function saveValidity(businessId: string, id: string, validity: QuoteValidity): Promise<void> {
  const write = invoices().update(validity).match({ id, user_id: businessId, type: 'quote' });
  try {
    await dataOf(write.select('id').single(), WRITE_MS);
  } catch (failure) {
    if (!isMissingColumnError(failure)) throw failure;
  }
}

/** Returns false, and changes nothing, if the quote was withdrawn or accepted meanwhile. */
export async function markSentByText(id: string): Promise<boolean> {
  const mark = { status: 'sent', sent_via: 'sms', last_sent_at: new Date().toISOString() } as const;
  const write = invoices().update(mark).eq('id', id).in('status', ['draft', 'sent']).is('accepted_at', null);
  return (await dataOf(write.select('id'), TEXT_MARK_MS)).length > 0;
}

export async function markSent(id: string, via: string): Promise<void> {
  await dataOf(invoices().update({ status: 'sent', sent_via: via }).eq('id', id));
}
