import type { Expense, IncomeRow } from './types';

export function generateIncomeCSV(
  _rows: readonly IncomeRow[],
  _isRegistered: boolean,
  _country?: string | null,
  _customTaxRate?: number | null,
): { csv: string; truncated: boolean } {
  throw new Error('not built yet');
}

export function generateExpenseCSV(
  _expenses: readonly Expense[],
  _country?: string | null,
  _customTaxRate?: number | null,
  _isRegistered = false,
): string {
  throw new Error('not built yet');
}

export function getCSVFilename(_start?: Date | null, _end?: Date | null): string {
  throw new Error('not built yet');
}

export function getExpenseCSVFilename(_start?: Date | null, _end?: Date | null): string {
  throw new Error('not built yet');
}
