import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { canBookQuote } from '@/invoicing/quoteRules';
import { quoteForBooking } from '@/seasonal/quoteForBooking';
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
    const initialQuote = canBookQuote(document) && quoteForBooking(document);
    if (!initialQuote) return [];
    const kind = initialQuote.seasonalTerms ? 'season' : 'quote';
    return [{ label: `Book ${kind} ${whose}`, mode: { initialClient, initialQuote } }];
  });
}
