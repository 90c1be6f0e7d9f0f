import { addresseeOf, billingEmailOf } from '../documents/records.ts';
import { calculateInvoiceFee, type InvoiceFee, previewFeeBrand } from '../fees/fees.ts';
import { round2Money } from '../money.ts';
import { getTaxConfig, splitTax, type TaxSplit } from '../tax.ts';
import { takesOnlinePayments } from './capability.ts';
import { type InvoiceItem, safeFloat, type StoredInvoiceItem } from './invoiceItems.ts';

// The money of one invoice or quote.

export interface ReceivedPayment {
  stripe_payment_intent_id?: string | null;
  stripe_fee?: number | string | null;
}

/** Whether the card processor collected the money. An invoice that was marked paid by hand has a fee of 0. */
export const wasPaidOnline = ({ stripe_payment_intent_id, stripe_fee }: ReceivedPayment): boolean =>
  !!stripe_payment_intent_id && Number(stripe_fee ?? Number.NaN) !== 0;

export interface FinancialsProfile {
  is_gst_registered?: boolean | null;
  custom_tax_rate?: number | null;
  country?: string | null;
  secondary_tax_label?: string | null;
  secondary_tax_rate?: number | null;
  stripe_onboarded?: boolean | null;
  stripe_account_id?: string | null;
  online_payments_disabled?: boolean | null;
  card_payments_disabled?: boolean | null;
  referral_fee_credits?: number | null;
}

export interface FinancialsInput {
  items: readonly Pick<InvoiceItem, 'price'>[];
  profile: FinancialsProfile | null;
  /** The client's own rate, in percent. 0 means the country's standard rate, not the business's own. */
  clientTaxRate?: number | null;
  isTaxInclusive: boolean;
  gstFree: boolean;
  /** Whether the client pays the card fee. */
  passFees: boolean;
  /** The type of the payment method that the client has saved for AutoPay, such as "card" or "payto". */
  authorityBrand?: string | null;
  isQuote: boolean;
}

export interface WizardFinancials extends TaxSplit, InvoiceFee {
  secondaryTaxLabel: string;
  passFees: boolean;
}

export function computeWizardFinancials(input: FinancialsInput): WizardFinancials {
  const { profile, passFees, authorityBrand, isQuote } = input;
  const taxes = taxesOf(input);
  const { total } = taxes;
  const withoutFee = {
    ...taxes,
    secondaryTaxLabel: profile?.secondary_tax_label ?? '',
    fee: 0,
    clientPays: total,
    operatorReceives: total,
    passFees: false,
  };
  if (isQuote || !profile || !takesOnlinePayments(profile)) return withoutFee;

  const method = previewFeeBrand(profile.card_payments_disabled, profile.country, authorityBrand);
  const isWaived = (profile.referral_fee_credits ?? 0) > 0;
  const fee = calculateInvoiceFee(total, passFees, method, profile.country, isWaived);
  return { ...withoutFee, ...fee, passFees };
}

function taxesOf(input: FinancialsInput): TaxSplit {
  const { items, profile, clientTaxRate, isTaxInclusive, gstFree, isQuote } = input;
  const sum = round2Money(items.reduce((total, item) => total + safeFloat(item.price), 0));
  if (!profile?.is_gst_registered || gstFree) return { subtotal: sum, gst: 0, secondaryTax: 0, total: sum };
  const config = getTaxConfig(profile.country, clientTaxRate ?? profile.custom_tax_rate);
  const secondPercent = profile.secondary_tax_label ? Math.max(profile.secondary_tax_rate ?? 0, 0) : 0;
  const split = (amount: number, isIncluded: boolean) =>
    splitTax(amount, config.taxRate, secondPercent / 100, isIncluded);
  const taxes = split(sum, isTaxInclusive);
  if (!isQuote || !isTaxInclusive || config.taxInclusiveDefault) return taxes;
  // The quote's visits are booked at the price without tax (`subtotal`), and their invoices add the tax again. Rounding
  // could make this more than the total that the client accepts. So `subtotal` is lowered by the excess.
  const excess = Math.max(split(taxes.subtotal, false).total - taxes.total, 0);
  return {
    ...taxes,
    subtotal: round2Money(taxes.subtotal - excess),
    gst: round2Money(taxes.gst + excess),
  };
}

/** An invoice's `net_amount` includes tax but not the fee. A quote's is the amount before tax. */
export function invoiceMoneyColumns(financials: WizardFinancials, isQuote: boolean) {
  const { total, subtotal, clientPays, fee, operatorReceives, passFees } = financials;
  return isQuote
    ? { total_amount: total, stripe_fee: 0, net_amount: subtotal, fees_passed: false }
    : { total_amount: clientPays, stripe_fee: fee, net_amount: operatorReceives, fees_passed: passFees };
}

export interface Content {
  items: StoredInvoiceItem[];
  financials: WizardFinancials;
  gstFree: boolean;
  isQuote: boolean;
}

export const itemAndMoneyColumns = ({ items, financials, gstFree, isQuote }: Content) => ({
  items: items.map((item) => ({ ...item })),
  ...invoiceMoneyColumns(financials, isQuote),
  gst_free: gstFree,
  gst_amount: financials.gst,
  secondary_tax_amount: financials.secondaryTax || null,
  secondary_tax_label: financials.secondaryTaxLabel || null,
});

export const snapshotColumns = (client: Parameters<typeof addresseeOf>[0]) => ({
  client_name_snapshot: addresseeOf(client) || null,
  client_email_snapshot: billingEmailOf(client) || null,
});
