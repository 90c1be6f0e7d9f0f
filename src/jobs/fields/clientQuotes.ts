import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { getCachedCountry } from '@/core/identity';
import { dataOf } from '@/core/net';
import { linesToBook } from '@/invoicing/lines/linesToBook';
import { canBookQuote, PLAIN_QUOTE_META_FILTER } from '@/invoicing/quoteRules';
import { fetchJobsOfQuotes } from '@/payments/quotes/linkedJobsData';

export type ClientQuote = Pick<
  Database['public']['Tables']['invoices']['Row'],
  'id' | 'invoice_number' | 'total_amount' | 'items' | 'status' | 'accepted_at' | 'quote_meta'
> & {
  /** Its work is done: whoever books it again books new work, as a quote is booked once. */
  isDone: boolean;
};

/**
 * The client's open quotes with their items as they are booked, the newest first. Offers of seasons become plans, not
 * visits.
 */
export async function fetchClientQuotes(businessId: string, clientId: string): Promise<ClientQuote[]> {
  const quotes = await dataOf(
    getClient()
      .from('invoices')
      .select('id, invoice_number, total_amount, net_amount, items, status, accepted_at, quote_meta')
      .eq('client_id', clientId)
      .eq('user_id', businessId)
      .eq('type', 'quote')
      .in('status', ['draft', 'sent'])
      .or(PLAIN_QUOTE_META_FILTER)
      .order('created_at', { ascending: false }),
  );
  const doneIds = await fetchDone(businessId, quotes.filter(canBookQuote));
  return quotes.map((quote) => ({
    ...quote,
    items: linesToBook(quote, getCachedCountry()),
    isDone: doneIds.has(quote.id),
  }));
}

async function fetchDone(businessId: string, quotes: { id: string }[]): Promise<Set<string | null>> {
  const ids = quotes.map(({ id }) => id);
  // Without an answer all count as open: the booking wizard asks again whether they are booked.
  const jobs = await fetchJobsOfQuotes(businessId, 'origin_quote_id', ids, 'origin_quote_id, status').catch(
    () => [],
  );
  const isOpen = (quoteId: string | null) =>
    jobs.some((job) => job.origin_quote_id === quoteId && job.status !== 'completed');
  return new Set(jobs.map((job) => job.origin_quote_id).filter((quoteId) => !isOpen(quoteId)));
}
