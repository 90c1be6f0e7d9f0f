/*
 * Works out how much tax a business can claim back on its expenses, and what they cost without it.
 * `countedWithCost` first leaves out the expenses that await review, then subtracts each one's
 * claimable tax from its amount.
 */
import { readNumber } from './money.ts';
import type { TaxConfig } from './tax.ts';
import { calculateTaxAmounts } from './taxSplit.ts';

export interface ExpenseTaxColumns {
  amount: number | null;
  gst_included: boolean;
  gst_code: string | null;
  gst_amount: number | null;
}

export interface ExpenseReviewColumn {
  needs_review: boolean | null;
}

/**
 * Only `true` holds an expense back; null counts as reviewed.
 */
export const countedExpenses = <Item extends ExpenseReviewColumn>(expenses: readonly Item[]): Item[] =>
  expenses.filter(({ needs_review }) => needs_review !== true);

export const claimableExpenseTax = (
  amount: number,
  isIncluded: boolean,
  { taxRate, taxReclaimable }: TaxConfig,
  isRegistered: boolean,
): number => calculateTaxAmounts(amount, true, isIncluded && taxReclaimable && isRegistered, taxRate).gst;

export function expenseClaimableTax(
  expense: ExpenseTaxColumns,
  cfg: TaxConfig,
  isRegistered: boolean,
): number {
  const { gst_code, gst_amount, gst_included } = expense;
  const amount = readNumber(expense.amount);
  // Another code rules out a claim, even if a tax was typed.
  if (gst_code && gst_code !== 'gst') return 0;
  // The switch still decides for code "gst" without a typed tax: if it is off, nothing is claimed.
  if (!gst_code || gst_amount === null) return claimableExpenseTax(amount, gst_included, cfg, isRegistered);
  // A typed tax is kept between 0 and the amount, so the cost can't exceed a positive amount or
  // fall below 0.
  return cfg.taxReclaimable && isRegistered ? Math.max(0, Math.min(gst_amount, amount)) : 0;
}

/** `cost` is the amount without the tax that is claimed back. */
export type Costed<Item> = Item & { cost: number };

export const countedWithCost = <Item extends ExpenseTaxColumns & ExpenseReviewColumn>(
  expenses: readonly Item[],
  cfg: TaxConfig,
  isRegistered: boolean,
): Costed<Item>[] =>
  countedExpenses(expenses).map((expense) => ({
    ...expense,
    cost: readNumber(expense.amount) - expenseClaimableTax(expense, cfg, isRegistered),
  }));
