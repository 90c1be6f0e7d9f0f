import type { Database } from '@/core/database';

type Invoice = Database['public']['Tables']['invoices']['Row'];
type Quote = Pick<Invoice, 'status' | 'accepted_at'>;

/** A filter for `or` that leaves out season offers. */
export const PLAIN_QUOTE_META_FILTER =
  'quote_meta.is.null,quote_meta->>type.is.null,quote_meta->>type.neq.seasonal';

/** Checks only the type: an offer with damaged terms counts too. */
export const isSeasonOffer = (quote: { quote_meta?: unknown }): boolean =>
  Object(quote.quote_meta).type === 'seasonal';

/** Whether the accepted work can be booked. Doesn't check whether it is booked already. */
export const canBookQuote = ({ status, accepted_at }: Quote): boolean => status === 'sent' && !!accepted_at;

/** Whether the client's acceptance may be taken back. The caller must also check that the work isn't booked. */
export const canRevertQuote = (quote: Quote & { quote_meta: unknown }): boolean =>
  !isSeasonOffer(quote) && canBookQuote(quote);

/** Whether the quote's lines may still change. Those of a season offer can't. */
export const canEditQuote = (quote: Quote & { quote_meta: unknown }): boolean =>
  !isSeasonOffer(quote) && !quote.accepted_at && quote.status !== 'void' && quote.status !== 'paid';

/** Makes a job record for a quote, as the invoice wizard only takes jobs. */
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
