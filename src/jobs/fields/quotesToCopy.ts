import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { getCachedCountry } from '@/core/identity';
import { dataOf } from '@/core/net';
import { linesToBook } from '@/invoicing/lines/linesToBook';
import { PLAIN_QUOTE_META_FILTER } from '@/invoicing/quoteRules';

export type QuoteToCopy = Pick<
  Database['public']['Tables']['invoices']['Row'],
  | 'id'
  | 'invoice_number'
  | 'total_amount'
  | 'items'
  | 'status'
  | 'accepted_at'
  | 'quote_meta'
  | 'invoice_note'
> & {
  /** The quote's work is done. Its lines can be booked again as new work, but not the quote itself. */
  isDone: boolean;
};

/**
 * The client's draft and sent quotes, newest first, with their items in the form that bookings use. Offers of seasons
 * are left out, as they become plans.
 */
export async function fetchQuotesToCopy(businessId: string, clientId: string): Promise<QuoteToCopy[]> {
  const [quotes, jobs] = await Promise.all([
    dataOf(
      getClient()
        .from('invoices')
        .select(
          'id, invoice_number, total_amount, net_amount, items, status, accepted_at, quote_meta, invoice_note',
        )
        .eq('client_id', clientId)
        .eq('user_id', businessId)
        .eq('type', 'quote')
        .in('status', ['draft', 'sent'])
        .or(PLAIN_QUOTE_META_FILTER)
        .order('created_at', { ascending: false }),
    ),
    // If this fails, no quote counts as done. The booking wizard checks again whether a quote is booked.
    fetchJobsFromQuotes(businessId, clientId).catch(() => []),
  ]);
  return quotes.map((quote) => {
    const booked = jobs.filter((job) => job.origin_quote_id === quote.id);
    return {
      ...quote,
      items: linesToBook(quote, getCachedCountry()),
      isDone: booked.length > 0 && booked.every(({ status }) => status === 'completed'),
    };
  });
}

const fetchJobsFromQuotes = (businessId: string, clientId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .select('origin_quote_id, status')
      .eq('client_id', clientId)
      .eq('user_id', businessId)
      .eq('archived', false)
      .not('origin_quote_id', 'is', null),
  );
