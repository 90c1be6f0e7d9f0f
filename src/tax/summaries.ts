import type { TaxConfig } from '@/i18n/tax';
import type {
  Expense,
  ExpenseStats,
  IncomeInvoice,
  IncomeRow,
  IncomeSummary,
  RefundRow,
  ReportMode,
} from './types';

const NOT_BUILT = 'not built yet';

export const isCountedExpense = (expense: Pick<Expense, 'needs_review'>): boolean =>
  expense.needs_review !== true;

export const countedExpenses = <Item extends Pick<Expense, 'needs_review'>>(
  expenses: readonly Item[],
): Item[] => expenses.filter(isCountedExpense);

export type TaxedExpense = Pick<Expense, 'amount' | 'gst_included' | 'gst_code' | 'gst_amount'>;

export function expenseClaimableTax(_expense: TaxedExpense, _cfg: TaxConfig, _isRegistered: boolean): number {
  throw new Error(NOT_BUILT);
}

export function claimableExpenseTax(
  _amount: number,
  _isIncluded: boolean,
  _cfg: TaxConfig,
  _isRegistered: boolean,
): number {
  throw new Error(NOT_BUILT);
}

export function summariseExpenses(
  _expenses: readonly (TaxedExpense & Pick<Expense, 'needs_review'>)[],
  _cfg: TaxConfig,
  _isRegistered: boolean,
  _mode: ReportMode = 'ledger',
): ExpenseStats {
  throw new Error(NOT_BUILT);
}

export function uniqueIncomeRecords(_rows: readonly IncomeRow[]): IncomeRow[] {
  throw new Error(NOT_BUILT);
}

export interface IncomeOptions {
  cfg: TaxConfig;
  isRegistered: boolean;
  country?: string | null;
  labels: { seasonal: string; invoice: string; refund: string };
}

export function summariseIncome(
  _jobRows: readonly IncomeRow[],
  _invoices: readonly IncomeInvoice[],
  _options: IncomeOptions,
  _refunds: readonly RefundRow[] = [],
  _mode: ReportMode = 'ledger',
): IncomeSummary {
  throw new Error(NOT_BUILT);
}
