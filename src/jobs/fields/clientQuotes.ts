import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { getCachedCountry } from '@/core/identity';
import { dataOf } from '@/core/net';
import { linesToBook } from '@/invoicing/lines/linesToBook';
import { PLAIN_QUOTE_META_FILTER } from '@/invoicing/quoteRules';

export type ClientQuote = Pick<
  Database['public']['Tables']['invoices']['Row'],
  'id' | 'invoice_number' | 'total_amount' | 'items' | 'status' | 'accepted_at'
>;

/**
 * The client's open quotes with their items as they are booked, the newest first. Offers of seasons become plans, not
 * visits.
 */
export async function fetchClientQuotes(businessId: string, clientId: string): Promise<ClientQuote[]> {
  const quotes = await dataOf(
    getClient()
      .from('invoices')
      .select('id, invoice_number, total_amount, net_amount, items, status, accepted_at')
      .eq('client_id', clientId)
      .eq('user_id', businessId)
      .eq('type', 'quote')
      .in('status', ['draft', 'sent'])
      .or(PLAIN_QUOTE_META_FILTER)
      .order('created_at', { ascending: false }),
  );
  return quotes.map((quote) => ({ ...quote, items: linesToBook(quote, getCachedCountry()) }));
}
