import type Stripe from 'stripe';
import type { Server } from '../clients.ts';
import { type Country, CURRENCIES, normalizeBusinessCountry } from '../country.ts';
import type { Row } from '../database.ts';
import { calculateInvoiceFee, type DEBIT_METHODS, isBankDebit } from '../fees/fees.ts';
import { fromCents, toCents } from '../money.ts';
import { DEBIT_FEE_KEY } from './debitFee.ts';
import { refusal } from './processor.ts';
import type { RefusalCode } from './wire.ts';

// On which terms a business collects an invoice: whether at all, by which methods, and for what fee.

export interface Merchant {
  id: string;
  business_name: string | null;
  country: string | null;
  stripe_account_id: string | null;
  stripe_onboarded: boolean;
  /** The bank debits of its country that its account can take. */
  stripe_bank_debits: string[];
  online_payments_disabled: boolean;
  card_payments_disabled: boolean;
  referral_fee_credits: number;
  default_autopay_limit: number | null;
}

export const MERCHANT_COLUMNS = `id, business_name, country, stripe_account_id, stripe_onboarded, stripe_bank_debits,
  online_payments_disabled, card_payments_disabled, referral_fee_credits, default_autopay_limit`;

export async function merchantOf(server: Server, businessId: string): Promise<Merchant> {
  const read = server.from('profiles').select(MERCHANT_COLUMNS).eq('id', businessId);
  return (await read.single().throwOnError()).data;
}

/**
 * The bank debits that clients are offered, the preferred one first. For each, the business's account needs the
 * `capability`, as payments are made on its behalf.
 */
const BANK_DEBITS = {
  AU: [
    { method: 'payto', capability: 'payto_payments' },
    // For clients whose bank has no PayTo, or who don't use its app.
    { method: 'au_becs_debit', capability: 'au_becs_debit_payments' },
  ],
  US: [{ method: 'us_bank_account', capability: 'us_bank_account_ach_payments' }],
  GB: [{ method: 'bacs_debit', capability: 'bacs_debit_payments' }],
  CA: [{ method: 'acss_debit', capability: 'acss_debit_payments' }],
  NZ: [],
} as const satisfies Record<
  Country,
  { method: (typeof DEBIT_METHODS)[number]; capability: keyof Stripe.AccountCreateParams.Capabilities }[]
>;
type BankDebit = (typeof BANK_DEBITS)[Country][number];

export function bankDebitsOf({ country }: Pick<Merchant, 'country'>): readonly BankDebit[] {
  const known = normalizeBusinessCountry(country);
  return known ? BANK_DEBITS[known] : [];
}

/** The processor takes no more in one payment. */
const MOST_CENTS = 99_999_999;

export const currencyOf = ({ country }: Pick<Merchant, 'country'>): string =>
  CURRENCIES[normalizeBusinessCountry(country) ?? 'AU'].toLowerCase();

export const amountText = (cents: number, merchant: Pick<Merchant, 'country'>): string =>
  new Intl.NumberFormat('en', {
    style: 'currency',
    currency: currencyOf(merchant),
    currencyDisplay: 'narrowSymbol',
  }).format(fromCents(cents));

export const invoiceTitle = ({ invoice_number }: Pick<Row<'invoices'>, 'invoice_number'>): string =>
  invoice_number === null ? 'Invoice' : `Invoice INV-${invoice_number}`;

/** What clients may pay with, a card first. */
export function methodsOf(merchant: Merchant): ('card' | BankDebit['method'])[] {
  const debits = bankDebitsOf(merchant).map(({ method }) => method);
  const active = debits.filter((method) => merchant.stripe_bank_debits.includes(method));
  return merchant.card_payments_disabled ? active : ['card', ...active];
}

/** Canadian rules require that the client agrees to the times of the debits. */
export const canadianMandate = (when: string) =>
  ({ payment_schedule: 'interval', interval_description: when, transaction_type: 'personal' }) as const;

export function whyNotOnline(merchant: Merchant): RefusalCode | null {
  if (merchant.online_payments_disabled) return 'online_payments_off';
  if (!merchant.stripe_onboarded || !merchant.stripe_account_id) return 'stripe_not_onboarded';
  return methodsOf(merchant).length ? null : 'card_payments_disabled';
}

/** Why nothing is owed on an invoice, or null. The database checks this again, under a lock. */
export function whyNotOwed({ type, status }: Pick<Row<'invoices'>, 'type' | 'status'>): RefusalCode | null {
  if (type === 'quote') return 'is_quote';
  if (status === 'paid') return 'already_paid';
  return ['void', 'refunded', 'disputed'].includes(status) ? 'invoice_closed' : null;
}

export function refuseIfAny(code: RefusalCode | null): void {
  if (code) throw refusal(code);
}

const feeOn = (amount: number | null, isPassed: boolean, merchant: Merchant, method: string | null) =>
  calculateInvoiceFee(amount ?? 0, isPassed, method, merchant.country, merchant.referral_fee_credits > 0);

/** The method's fee, if the invoice adds exactly this fee to the price of the work. Otherwise null. */
export function passedFee(
  invoice: Row<'invoices'>,
  merchant: Merchant,
  method: string | null,
): number | null {
  const { fee, clientPays } = feeOn(invoice.net_amount, true, merchant, method);
  return invoice.fees_passed && toCents(clientPays) === toCents(invoice.total_amount) ? fee : null;
}

/** Our fee for a payment. The invoice's `stripe_fee` is only an estimate, and members can change it. */
function feeCents(invoice: Row<'invoices'>, merchant: Merchant, method: string | null): number {
  // If the client pays the fee, it is worked out from the price of the work, not from the total that includes it. Small
  // amounts can have a lower fee, and the total may no longer count as small.
  return toCents(
    passedFee(invoice, merchant, method) ?? feeOn(invoice.total_amount, false, merchant, method).fee,
  );
}

/** The invoice's total, and how the processor shares it between the business and us. In `ways`, a card comes first. */
export async function paymentTerms(
  server: Server,
  invoice: Row<'invoices'>,
  merchant: Merchant,
  ways: (string | null)[],
) {
  const amount = toCents(invoice.total_amount);
  // A running payment reserves the credit that lowers its fee.
  const free = server.rpc('free_referral_credits', { p_invoice_id: invoice.id });
  const referral_fee_credits: number = (await free.throwOnError()).data;
  const uses_credit = referral_fee_credits > 0;
  const feeOf = (way: string | null) => feeCents(invoice, { ...merchant, referral_fee_credits }, way);
  const fee = feeOf(ways[0]!);
  const debit = isBankDebit(ways[0]) ? undefined : ways[1];
  if (amount <= 0 || amount > MOST_CENTS) throw refusal('invalid_amount');
  if (fee >= amount) throw refusal('net_amount_too_low');
  const account = merchant.stripe_account_id!;
  return {
    amount,
    uses_credit,
    currency: currencyOf(merchant),
    routing: {
      application_fee_amount: fee,
      on_behalf_of: account,
      transfer_data: { destination: account },
      description: invoiceTitle(invoice),
      metadata: { invoice_id: invoice.id, ...(debit && { [DEBIT_FEE_KEY]: `${feeOf(debit)}` }) },
    },
  };
}
