import type { Database } from '@/core/database';

type Invoice = Database['public']['Tables']['invoices']['Row'];
type Quote = Pick<Invoice, 'status' | 'accepted_at'>;

/** For `or`: leaves out the offers of seasons, whose one item costs the whole season. */
export const PLAIN_QUOTE_META_FILTER =
  'quote_meta.is.null,quote_meta->>type.is.null,quote_meta->>type.neq.seasonal';

/** Checks only the type: an offer with damaged terms is still no plain quote. */
export const isSeasonOffer = (quote: { quote_meta?: unknown }): boolean =>
  Object(quote.quote_meta).type === 'seasonal';

/** Whether the accepted work can be booked. */
export const canBookQuote = ({ status, accepted_at }: Quote): boolean => status === 'sent' && !!accepted_at;

/** Whether the client's acceptance may be taken back. */
export const canRevertQuote = (quote: Quote & { quote_meta: unknown }): boolean =>
  !isSeasonOffer(quote) && canBookQuote(quote);

/** Whether its lines may still change. A season's offer is replaced instead. */
export const canEditQuote = (quote: Quote & { quote_meta: unknown }): boolean =>
  !isSeasonOffer(quote) && !quote.accepted_at && quote.status !== 'void' && quote.status !== 'paid';

/** Wraps a quote, which has no job, in the job's shape that the invoice wizard needs. */
export function quoteToWizardJob<Client>(
  quote: Pick<Invoice, 'id' | 'items' | 'total_amount' | 'status'> & { work_at?: string | null },
  client: Client | null,
) {
  const { description } = Object(Array.isArray(quote.items) ? quote.items[0] : null);
  return {
    id: `standalone-inv-${quote.id}`,
    _isStandaloneInvoice: true,
    invoice_id: quote.id,
    service_type: typeof description === 'string' && description ? description : 'Quote',
    price: quote.total_amount ?? 0,
    work_at: quote.work_at,
    status: 'pending',
    payment_status: quote.status === 'sent' ? 'invoiced' : 'unpaid',
    clients: client,
  } as const;
}
