import type { SupabaseClient } from '@supabase/supabase-js';
import type { Merchant, PayableInvoice } from '../cards/terms.ts';
import type { PaymentSettings } from '../invoices/capability.ts';

// The rows from which an invoice or a quote is written. Members write most columns, the JSON ones in any shape.

export interface Invoice extends PayableInvoice {
  items: unknown;
  quote_meta: unknown;
  invoice_note: string | null;
  client_name_snapshot: string | null;
  sent_reference: string | null;
  gst_amount: number;
  gst_free: boolean;
  secondary_tax_amount: number | null;
  secondary_tax_label: string | null;
  issue_date: string | null;
  due_date: string | null;
  service_date: string | null;
  work_at?: string | null;
  valid_until: string | null;
  seasonal_plan_id: string | null;
  accepted_at: string | null;
  processing_at: string | null;
  paid_at: string | null;
  stripe_payment_intent_id: string | null;
  checkout_session_id: string | null;
  created_at: string;
  updated_at: string;
}

export interface Business extends Merchant, PaymentSettings {
  full_name: string | null;
  logo_url: string | null;
  email: string | null;
  phone: string | null;
  home_address: string | null;
  tzid: string | null;
  is_gst_registered: boolean;
  business_abn: string | null;
  custom_tax_rate: number | null;
  bank_name: string | null;
}

export interface Client {
  id: string;
  user_id: string;
  name: string;
  email: string | null;
  cc_email: string | null;
  invoice_name: string | null;
  invoice_email: string | null;
  invoice_comment: string | null;
  address_text: string | null;
  ndis_number: string | null;
  show_service_date: boolean;
  usual_payment_method: string | null;
  custom_tax_rate: number | null;
}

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

interface UnmatchedPayment {
  amount_cents: number;
  is_unmatched: boolean;
  is_sorted_out: boolean;
}

interface CardPayment extends UnmatchedPayment {
  payment_intent_id: string | null;
  paid_with: string | null;
}

export const unmatchedOf = (payments: UnmatchedPayment[]): UnmatchedPayment | undefined =>
  payments.find(({ is_unmatched, is_sorted_out }) => is_unmatched && !is_sorted_out);

const businesses = new WeakMap<SupabaseClient, Map<string, Promise<unknown>>>();

/**
 * Reads the business's row, which can be long, only once in each request or scheduled run. A run may write a hundred
 * invoices.
 */
export function fetchBusiness<Settings extends Business = Business>(
  server: SupabaseClient,
  id: string,
): Promise<Settings> {
  const known = businesses.get(server) ?? new Map<string, Promise<unknown>>();
  businesses.set(server, known);
  const reading = known.get(id) ?? read();
  known.set(id, reading);
  return reading as Promise<Settings>;

  async function read(): Promise<unknown> {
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
  server: SupabaseClient,
  key: { id: string } | { share_token: string },
): Promise<DocumentRecords | null> {
  const read = server
    .from('invoices')
    .select(
      `*, work_at, client:clients(*),
      card_payments(amount_cents, is_unmatched, is_sorted_out, payment_intent_id, paid_with), invoice_refunds(amount)`,
    )
    .eq('invoice_refunds.status', 'succeeded');
  const { data } = await read.match(key).maybeSingle().throwOnError();
  if (!data) return null;
  const { client, card_payments, invoice_refunds: refunds, ...invoice } = data;
  const payments: CardPayment[] = card_payments;
  const paid =
    invoice.paid_at &&
    payments.find(({ payment_intent_id }) => payment_intent_id === invoice.stripe_payment_intent_id);
  return {
    invoice,
    business: await fetchBusiness(server, invoice.user_id),
    client,
    unmatched: unmatchedOf(payments),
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
export const recordsByToken = async (
  server: SupabaseClient,
  token: string,
): Promise<DocumentRecords | null> =>
  /^[\w-]{1,200}$/.test(token) ? fetchRecords(server, { share_token: token }) : null;

export const businessNameOf = (business: Pick<Business, 'business_name' | 'full_name'>): string =>
  business.business_name?.trim() || business.full_name?.trim() || 'Your service provider';

export const addresseeOf = (client: Client): string => client.invoice_name?.trim() || client.name.trim();

/** The address for invoices, receipts and contracts. Empty if the client has none. */
export const billingEmailOf = (client: Pick<Client, 'email' | 'invoice_email'>): string =>
  client.invoice_email?.trim() || client.email?.trim() || '';
