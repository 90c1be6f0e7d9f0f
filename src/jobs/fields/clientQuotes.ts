import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { dataOf } from '@/core/net';
import { PLAIN_QUOTE_META_FILTER } from '@/invoicing/quoteRules';

export type ClientQuote = Pick<
  Database['public']['Tables']['invoices']['Row'],
  'id' | 'invoice_number' | 'total_amount' | 'items' | 'status' | 'accepted_at'
>;

/** The client's open quotes, the newest first. Offers of seasons become plans, not visits. */
export const fetchClientQuotes = (businessId: string, clientId: string): Promise<ClientQuote[]> =>
  dataOf(
    getClient()
      .from('invoices')
      .select('id, invoice_number, total_amount, items, status, accepted_at')
      .eq('client_id', clientId)
      .eq('user_id', businessId)
      .eq('type', 'quote')
      .in('status', ['draft', 'sent'])
      .or(PLAIN_QUOTE_META_FILTER)
      .order('created_at', { ascending: false }),
  );
