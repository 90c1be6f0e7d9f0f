import { readAmount } from '@/core/money';
import type { Expense } from '@/expenses/types';
import type { TaxConfig } from '@/i18n/tax';
import { calculateTaxAmounts } from '@/payments/taxSplit';

export type Taxed = Pick<Expense, 'amount' | 'gst_included' | 'gst_code' | 'gst_amount'>;

/** The tax in an amount that the business can claim back. */
export const claimableExpenseTax = (
  amount: number,
  isIncluded: boolean,
  { taxRate, taxReclaimable }: TaxConfig,
  isRegistered: boolean,
): number => calculateTaxAmounts(amount, true, isIncluded && taxReclaimable && isRegistered, taxRate).gst;

export function expenseClaimableTax(expense: Taxed, cfg: TaxConfig, isRegistered: boolean): number {
  const { gst_code, gst_amount, gst_included } = expense;
  const amount = readAmount(expense.amount);
  if (gst_code && gst_code !== 'gst') return 0;
  if (!gst_code || gst_amount === null) return claimableExpenseTax(amount, gst_included, cfg, isRegistered);
  return cfg.taxReclaimable && isRegistered ? Math.max(0, Math.min(gst_amount, amount)) : 0;
}
