import { canSeePay } from '@/core/permissions';
import { asFileName, shareCsv } from '@/core/shareCsv';
import { columnCountOf } from '@/core/spreadsheet';
import { inEnglish, type TextKey } from '@/i18n/messages';
import { exportInvoicesOf } from '../exports/exportLists';
import { generateExpenseCSV, generateIncomeCSV, withSource } from '../csv';
import { appendReportCsvWarning } from '../pnl/ledgerWarning';
import { sharePnlCsv } from '../pnl/pnlFiles';
import { pnlContext } from '../pnl/statement';
import type { ProfitAndLoss } from '../types';
import type { LoadedReport } from './useTaxReport';

/** The files that the tax screen shares. "invoices" has the invoices of all periods. */
export const EXPORTS = {
  income: 'phase7.exportIncome',
  expenses: 'phase7.exportExpenses',
  pnl: 'phase7.exportPnl',
  invoices: 'phase7.exportInvoices',
} satisfies Record<string, TextKey>;

export type ExportKind = keyof typeof EXPORTS;

/** Throws when no file can be shared, except for "invoices": then the user sees an error message. */
export async function exportReport(
  kind: ExportKind,
  loaded: LoadedReport,
  pnl: ProfitAndLoss,
  periodLabel: string,
): Promise<void> {
  if (kind === 'invoices') return exportInvoicesOf(loaded.businessId);
  const { profile, report, range } = loaded;
  if (kind === 'pnl') {
    if (!canSeePay()) throw new Error('pnl_not_allowed');
    return sharePnlCsv(pnl, pnlContext({ periodLabel, ...range }, profile, report));
  }
  const { businessName, country } = profile;
  const csv = inEnglish(() => {
    const file = (kind === 'income' ? incomeFile : expensesFile)(loaded);
    return withSource(file, { businessName, ...range }, country);
  });
  const text = report.ledgerUnavailable
    ? appendReportCsvWarning(csv, columnCountOf(csv), report.periodHasRefunds)
    : csv;
  const name = businessName ? `${kind}-${asFileName(businessName)}` : kind;
  const outcome = await shareCsv(`Tavrel-${name}-${range.startKey}-${range.endKey}.csv`, text);
  if (outcome === 'unavailable') throw new Error('share_unavailable');
}

function incomeFile({ profile, report: { income } }: LoadedReport) {
  const { isRegistered, country, customTaxRate } = profile;
  const rows = [...income.jobRows, ...income.virtualRows];
  return generateIncomeCSV(rows, isRegistered, country, customTaxRate);
}

const expensesFile = ({ profile, report }: LoadedReport) =>
  generateExpenseCSV(report.expenses, profile.country, profile.customTaxRate, profile.isRegistered);
