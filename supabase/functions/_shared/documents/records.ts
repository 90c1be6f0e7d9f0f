import type { Server } from '../clients.ts';
import type { Row } from '../database.ts';

// The rows from which an invoice or a quote is written. Members write most columns, the JSON ones in any shape.

export type Invoice = Row<'invoices'>;

export type Business = Row<'profiles'>;
export type TextingBiller = Business & { sender: { step: string } | null };

export type Client = Row<'clients'>;

export interface DocumentRecords {
  invoice: Invoice;
  business: Business;
  client: Client | null;
  /**
   * An online payment that didn't pay the invoice, such as one for an earlier total. The client can't pay online again
   * until the owner has sorted it out.
   */
  unmatched?: { amount_cents: number };
  /** What the client got back from online payments. */
  refunds?: { amount: number }[];
  /** Such as "Visa ending in 4242", if the card processor has told. */
  paidWith?: string | null;
}

type UnmatchedPayment = Pick<Row<'card_payments'>, 'amount_cents' | 'is_unmatched' | 'is_sorted_out'>;

export const unmatchedOf = (payments: UnmatchedPayment[]): UnmatchedPayment | undefined =>
  payments.find(({ is_unmatched, is_sorted_out }) => is_unmatched && !is_sorted_out);

const businesses = new WeakMap<Server, Map<string, Promise<TextingBiller>>>();

/**
 * Reads the business's row, which can be long, only once in each request or scheduled run. A run may write a hundred
 * invoices.
 */
export function fetchBusiness(server: Server, id: string) {
  const known = businesses.get(server) ?? new Map<string, Promise<TextingBiller>>();
  businesses.set(server, known);
  const reading = known.get(id) ?? read();
  known.set(id, reading);
  return reading;

  async function read(): Promise<TextingBiller> {
    try {
      const row = server.from('profiles').select('*, sender:sms_senders(step)').eq('id', id);
      return (await row.single().throwOnError()).data;
    } catch (error) {
      known.delete(id);
      throw error;
    }
  }
}

/** Checks no rights: before you pass an `id`, check the caller. Everybody who has the `share_token` may read. */
export async function fetchRecords(
  server: Server,
  key: { id: string } | { share_token: string },
): Promise<DocumentRecords | null> {
  const read = server
    .from('invoices')
    .select(
      `*, work_at, looks_like_another, client:clients(*),
      card_payments(amount_cents, is_unmatched, is_sorted_out, payment_intent_id, paid_with), invoice_refunds(amount)`,
    )
    .eq('invoice_refunds.status', 'succeeded');
  const { data } = await read.match(key).maybeSingle().throwOnError();
  if (!data) return null;
  const { client, card_payments, invoice_refunds: refunds, ...invoice } = data;
  const paid = card_payments.find(
    ({ payment_intent_id }) => invoice.paid_at && payment_intent_id === invoice.stripe_payment_intent_id,
  );
  return {
    invoice,
    business: await fetchBusiness(server, invoice.user_id),
    client,
    unmatched: unmatchedOf(card_payments),
    refunds,
    paidWith: paid?.paid_with,
  };
}

/**
 * The records as they will be once the document is sent: a draft counts as sent. Without a `sent_reference`, the
 * document shows the client's present reference number.
 */
export function asIfSent(records: DocumentRecords): DocumentRecords {
  const { invoice } = records;
  const status = invoice.status === 'draft' ? 'sent' : invoice.status;
  return { ...records, invoice: { ...invoice, status, sent_reference: null } };
}

/** Returns null for a malformed token too. */
export const recordsByToken = async (server: Server, token: string): Promise<DocumentRecords | null> =>
  /^[\w-]{1,200}$/.test(token) ? fetchRecords(server, { share_token: token }) : null;

export const businessNameOf = (business: Pick<Business, 'business_name' | 'full_name'>): string =>
  business.business_name?.trim() || business.full_name?.trim() || 'Your service provider';

type Addressee =
  | Partial<Pick<Client, 'name' | 'invoice_name' | 'email' | 'invoice_email'>>
  | null
  | undefined;

/** The client's name on invoices, quotes and contracts. Empty if the client has none. */
export const addresseeOf = (client: Addressee): string =>
  client?.invoice_name?.trim() || client?.name?.trim() || '';

/** The address for invoices, receipts and contracts. Empty if the client has none. */
export const billingEmailOf = (client: Addressee): string =>
  client?.invoice_email?.trim() || client?.email?.trim() || '';
