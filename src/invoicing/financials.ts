import { getBusinessDateOffset, getIsoDateInTz } from '@/core/businessDay';
import { VISIT_DUE_DAYS } from '../../supabase/functions/_shared/invoices/dueDays';
import { mileageTz } from '../../supabase/functions/_shared/zone';

// The dates of a new invoice. Its amounts come from code that the backend functions share.

export { inferSavedTaxInclusive } from '../../supabase/functions/_shared/invoices/choices';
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
