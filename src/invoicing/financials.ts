import { getBusinessDateOffset, getIsoDateInTz } from '@/core/businessDay';
import type { Database } from '@/core/database';
import { readNumber, toCents } from '@/core/money';
import { getTaxConfig } from '@/i18n/tax';
import { hasCardAccount } from '../../supabase/functions/_shared/invoices/capability';
import { splitTax, type TaxSplit } from '@/payments/taxSplit';
import { mileageTz } from '../../supabase/functions/_shared/zone';
import {
  calculateInvoiceFee,
  type InvoiceFee,
  previewFeeBrand,
} from '../../supabase/functions/_shared/fees/fees';
import type { InvoiceItem } from './lines/invoiceLines';

// The money and the dates of one invoice or quote.

type Tables = Database['public']['Tables'];
type Nullable<Row> = { [Column in keyof Row]?: Row[Column] | null };

export type FinancialsProfile = Nullable<
  Pick<
    Tables['profiles']['Row'],
    | 'is_gst_registered'
    | 'custom_tax_rate'
    | 'country'
    | 'secondary_tax_label'
    | 'secondary_tax_rate'
    | 'stripe_onboarded'
    | 'stripe_account_id'
    | 'online_payments_disabled'
    | 'card_payments_disabled'
    | 'referral_fee_credits'
  >
>;

export interface FinancialsInput {
  items: readonly Pick<InvoiceItem, 'price'>[];
  profile: FinancialsProfile | null;
  /** The client's own rate, in percent. 0 means the country's standard rate, not the business's own. */
  clientTaxRate?: number | null;
  /** Whether the items' prices already include tax. */
  isTaxInclusive: boolean;
  gstFree: boolean;
  /** As `resolvePassFees` gives it. */
  passFees: boolean;
  /** The payment method type of the client's active authority. */
  authorityBrand?: string | null;
  isQuote: boolean;
}

export interface WizardFinancials extends TaxSplit, InvoiceFee {
  secondaryTaxLabel: string;
  passFees: boolean;
}

/** An item's price. A minus sign is dropped, so -5 counts as 5. */
export const safeFloat = (price: string | number | null | undefined): number =>
  readNumber(String(price ?? '').replaceAll('-', ''));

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
  if (isQuote || !profile || !hasCardAccount(profile)) return withoutFee;

  const method = previewFeeBrand(profile.card_payments_disabled, profile.country, authorityBrand);
  const isWaived = (profile.referral_fee_credits ?? 0) > 0;
  const fee = calculateInvoiceFee(total, passFees, method, profile.country, isWaived);
  return { ...withoutFee, ...fee, passFees };
}

function taxesOf({ items, profile, clientTaxRate, isTaxInclusive, gstFree }: FinancialsInput): TaxSplit {
  const sum = items.reduce((total, item) => total + safeFloat(item.price), 0);
  if (!profile?.is_gst_registered || gstFree) return { subtotal: sum, gst: 0, secondaryTax: 0, total: sum };
  const { taxRate } = getTaxConfig(profile.country, clientTaxRate ?? profile.custom_tax_rate);
  const secondPercent = profile.secondary_tax_label ? Math.max(profile.secondary_tax_rate ?? 0, 0) : 0;
  return splitTax(sum, taxRate, secondPercent / 100, isTaxInclusive);
}

/** `net_amount` is after the fee and with tax on an invoice, but before tax on a quote. */
export function invoiceMoneyColumns(financials: WizardFinancials, isQuote: boolean) {
  const { total, subtotal, clientPays, fee, operatorReceives, passFees } = financials;
  return isQuote
    ? { total_amount: total, stripe_fee: 0, net_amount: subtotal, fees_passed: false }
    : { total_amount: clientPays, stripe_fee: fee, net_amount: operatorReceives, fees_passed: passFees };
}

type SavedMoney = { items?: unknown } & Nullable<
  Pick<
    Tables['invoices']['Row'],
    'gst_amount' | 'secondary_tax_amount' | 'total_amount' | 'net_amount' | 'fees_passed'
  >
>;

/** Whether a saved invoice's prices included tax, which no column says. Null when its figures don't tell. */
export function inferSavedTaxInclusive(row: SavedMoney): boolean | null {
  if (!Array.isArray(row.items)) return null;
  const itemCents = row.items.reduce<number>((sum, item) => sum + toCents(item?.price), 0);
  const taxCents = toCents(row.gst_amount) + toCents(row.secondary_tax_amount);
  if (itemCents <= 0 || taxCents <= 0) return null;
  // A fee that the client pays is part of `total_amount`.
  const totalCents = toCents(row.fees_passed ? row.net_amount : row.total_amount);
  if (Math.abs(itemCents - totalCents) <= 1) return true;
  return Math.abs(itemCents + taxCents - totalCents) <= 1 ? false : null;
}

export type StoredInvoiceItem = InvoiceItem & { price: number };

/** The wizard's items as the invoice's row keeps them. */
export const toEngineItems = (items: readonly InvoiceItem[]): StoredInvoiceItem[] =>
  items.map((item) => ({
    id: item.id,
    description: item.description,
    price: safeFloat(item.price),
    ...(item.prepaid_visits && {
      prepaid_visits: item.prepaid_visits,
      price_per_visit: item.price_per_visit,
      service_type: item.service_type,
    }),
    ...(item.quantity !== undefined && {
      quantity: item.quantity,
      unit: item.unit,
      unit_price: item.unit_price,
      ...(item.support_code && { support_code: item.support_code }),
    }),
    ...(item.source_job_id && { source_job_id: item.source_job_id }),
  }));

const DUE_AFTER_DAYS = 7;

/** Calendar days of the business, whatever zone the phone is in. */
export function newInvoiceDates(
  tzid: string | null | undefined,
  country: string | null | undefined,
  at = new Date(),
): { issue_date: string; due_date: string } {
  if (Number.isNaN(at.getTime())) throw new Error('Invalid invoice creation time');
  const issued = getIsoDateInTz(mileageTz(tzid, country) ?? 'UTC', at);
  return { issue_date: issued, due_date: getBusinessDateOffset(issued, DUE_AFTER_DAYS) };
}
