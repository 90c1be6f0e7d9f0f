import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { canBookQuote } from '@/invoicing/quoteRules';
import { quoteForBooking } from '@/seasonal/quoteForBooking';
import type { QuickAddProps } from '../types';

export interface GalleryEntry {
  label: string;
  mode: Partial<QuickAddProps>;
}

/** One for each accepted offer of a season, the newest first. */
export async function fetchGalleryEntries(businessId: string): Promise<GalleryEntry[]> {
  const quotes = await dataOf(
    getClient()
      .from('invoices')
      .select('*, clients(*)')
      .match({ user_id: businessId, type: 'quote', status: 'sent' })
      .order('invoice_number', { ascending: false }),
  );
  return quotes.flatMap(({ clients: initialClient, ...quote }) => {
    const initialQuote = canBookQuote(quote) ? quoteForBooking(quote) : null;
    if (!initialClient || !initialQuote?.seasonalTerms) return [];
    return {
      label: `Book season ${quote.invoice_number} for ${initialClient.name}`,
      mode: { initialClient, initialQuote },
    };
  });
}
