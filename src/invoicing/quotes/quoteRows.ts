import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';

// Requests for one quote of one business. They never touch invoices, which are in the same table.

export const fetchQuote = <Columns extends string>(quoteId: string, businessId: string, columns: Columns) =>
  getClient()
    .from('invoices')
    .select(columns)
    .match({ id: quoteId, user_id: businessId, type: 'quote' })
    .maybeSingle();

/** Add a filter for the state that you expect, and select the row to learn whether the quote still had it. */
export const updateQuote = (
  quoteId: string,
  businessId: string,
  change: Database['public']['Tables']['invoices']['Update'],
) => getClient().from('invoices').update(change).match({ id: quoteId, user_id: businessId, type: 'quote' });
