import { getBusinessDateOffset, getIsoDateInTz } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { toCents } from '@/core/money';
import { VISIT_DUE_DAYS } from '../../supabase/functions/_shared/invoices/dueDays';
import { mileageTz } from '../../supabase/functions/_shared/zone';

// The dates of a new invoice, and what a saved one says of its money. The rest of the money is worked out by the
// rules that the functions write invoices by.

export {
  computeWizardFinancials,
  type FinancialsInput,
  type FinancialsProfile,
  invoiceMoneyColumns,
  type WizardFinancials,
} from '../../supabase/functions/_shared/invoices/financials';
export {
  safeFloat,
  type StoredInvoiceItem,
  toEngineItems,
} from '../../supabase/functions/_shared/invoices/invoiceItems';

type SavedMoney = { items?: unknown } & {
  [Column in 'gst_amount' | 'secondary_tax_amount' | 'total_amount' | 'net_amount' | 'fees_passed']?:
    | Row<'invoices'>[Column]
    | null;
};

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

/** Calendar days of the business, whatever zone the phone is in. */
export function newInvoiceDates(
  tzid: string | null | undefined,
  country: string | null | undefined,
  at = new Date(),
): { issue_date: string; due_date: string } {
  if (Number.isNaN(at.getTime())) throw new Error('Invalid invoice creation time');
  const issued = getIsoDateInTz(mileageTz(tzid, country) ?? 'UTC', at);
  return { issue_date: issued, due_date: getBusinessDateOffset(issued, VISIT_DUE_DAYS) };
}
