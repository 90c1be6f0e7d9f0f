import { getClient } from '@/core/backend/state';
import { fromCents } from '@/core/money';
import { dataOf } from '@/core/net';
import { invoiceItemsToLineItems } from '@/invoicing/lines/invoiceLines';
import { canBookQuote } from '@/invoicing/quoteRules';
import { seasonalQuoteTerms } from '../../../supabase/functions/_shared/invoices/seasonTerms';
import type { QuickAddProps } from '../types';

export interface GalleryEntry {
  label: string;
  mode: Partial<QuickAddProps>;
}

export const FIXED_ENTRIES: GalleryEntry[] = [
  { label: 'New season', mode: { seasonalMode: true } },
  { label: 'New quote', mode: { startAsQuote: true } },
];

/** One for each accepted quote and each sent invoice, the newest first. */
export async function fetchGalleryEntries(businessId: string): Promise<GalleryEntry[]> {
  const documents = await dataOf(
    getClient()
      .from('invoices')
      .select('*, clients(*)')
      .eq('user_id', businessId)
      .eq('status', 'sent')
      .order('invoice_number', { ascending: false }),
  );
  return documents.flatMap(({ clients: initialClient, ...document }): GalleryEntry[] => {
    if (!initialClient) return [];
    const whose = `${document.invoice_number} for ${initialClient.name}`;
    if (document.type !== 'quote')
      return [{ label: `More work on invoice ${whose}`, mode: { initialClient, extraForInvoice: document } }];
    if (!canBookQuote(document)) return [];

    const seasonalTerms = seasonalQuoteTerms(document.quote_meta);
    const items = seasonalTerms
      ? [{ description: seasonalTerms.service_type, price: fromCents(seasonalTerms.visit_price_cents) }]
      : invoiceItemsToLineItems(document.items).map(({ description, amount }) => ({
          description,
          price: amount,
        }));
    const initialQuote = { ...document, items, notes: document.invoice_note, seasonalTerms };
    return [
      { label: `Book ${seasonalTerms ? 'season' : 'quote'} ${whose}`, mode: { initialClient, initialQuote } },
    ];
  });
}
