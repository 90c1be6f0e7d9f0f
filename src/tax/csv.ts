/*
 * Turns income and expense records into the text of two CSV files, and names those files. Both
 * generators get the tax settings for the country, build one array of cells per record and pass
 * the rows with a translated header to `fileOf`. Text goes through `textCell`, amounts through
 * `twoDecimals` and dates through `dayCell` before the cells are joined. `withSource` works on
 * finished CSV text, so it comes after a generator.
 */
import { getIsoDateInTz, isIsoDay, resolveBusinessTz } from '@/core/businessDay';
import { embeddedRow } from '@/core/embedded';
import { readStoredAmount, twoDecimals } from '@/core/money';
import { asFileName } from '@/core/shareCsv';
import { columnCountOf, textCell, withLastRow } from '@/core/spreadsheet';
import { formatTaxLineForExport, getExpenseCategory, getTaxLine } from './expenseCategories';
import { t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { countedExpenses, expenseClaimableTax } from '../../supabase/functions/_shared/expenses';
import { calculateProcessingFee } from '../../supabase/functions/_shared/fees/fees';
import { daysInWords } from './report/periodRange';
import { provincialTaxName, receivedFor, type TaxTerms, uniqueIncomeRecords } from './summaries';
import type { IncomeRow, ReportExpense } from './types';

// The files that a business hands to its accountant

/** A report's income. Jobs on the same invoice share a line. */
export function generateIncomeCSV(
  rows: readonly IncomeRow[],
  isRegistered: boolean,
  country?: string | null,
  customTaxRate?: number | null,
): string {
  const terms = { cfg: getTaxConfig(country, customTaxRate), isRegistered, country };
  const records = uniqueIncomeRecords(rows);
  // Worked out from all the records at once, so that the header and each row agree on whether the
  // extra last column exists.
  const provincial = provincialTaxName(records);
  const lines = records.map((row) => incomeLine(row, terms, provincial !== null));
  const titles = t('tax.incomeCsvHeader', { tax: terms.cfg.taxLabel });
  const header = provincial === null ? titles : `${titles},${textCell(provincial)}`;
  return fileOf(header, lines);
}

function incomeLine(row: IncomeRow, terms: TaxTerms, hasProvincialTax: boolean): string[] {
  const { total, tax, provincialTax } = receivedFor(row, terms);
  // `total` includes both taxes. With a total of 112, tax of 5, provincial tax of 7 and a fee of
  // 3, the amounts are 100.00, 5.00, 112.00 and 3.00, then 109.00 where tax is reclaimable or
  // 97.00 where it isn't.
  const allTax = tax + provincialTax;
  const { fee, net } = feeAndNet(row, total, terms);
  return [
    dayCell(row.completed_at),
    dayCell(row.paid_at),
    textCell(embeddedRow(row.client)?.name || t('dayClosure.unknown')),
    textCell(row.service_type || t('dayClosure.service')),
    textCell(row.stripe_payment_intent_id),
    row.payment_status.toUpperCase(),
    ...[total - allTax, tax, total, fee, terms.cfg.taxReclaimable ? net : net - allTax].map(twoDecimals),
    ...(hasProvincialTax ? [twoDecimals(provincialTax)] : []),
  ];
}

/** Unlike the report, the file also estimates card fees that the client bore. */
function feeAndNet(row: IncomeRow, total: number, { country }: TaxTerms): { fee: number; net: number } {
  const invoice = embeddedRow(row.invoice);
  // Negative if the processor gave the fee back with a refund.
  const fee = readStoredAmount(invoice?.stripe_fee);
  // A stored fee of 0 or none falls through to the estimate, which needs a payment id. A negative
  // fee counts as stored: a total of 100 with a fee of -2 nets 102.
  if (fee) return { fee, net: total - fee };
  return row.stripe_payment_intent_id
    ? calculateProcessingFee(total, false, null, country)
    : { fee: 0, net: total };
}

export function generateExpenseCSV(
  expenses: readonly ReportExpense[],
  country?: string | null,
  customTaxRate?: number | null,
  isRegistered = false,
): string {
  const cfg = getTaxConfig(country, customTaxRate);
  const lines = countedExpenses(expenses).map((expense) => {
    const { category } = expense;
    const amount = readStoredAmount(expense.amount);
    // Only the claimable tax is split off. An expense of 110 with 10 claimable gives 110.00, 10.00
    // and 100.00; with nothing claimable, the whole 110 stays in the third amount.
    const tax = expenseClaimableTax(expense, cfg, isRegistered);
    // The lookup ignores the country, so a category that isn't offered there keeps its label,
    // while its tax line cell is empty.
    const known = getExpenseCategory(category);
    return [
      dayCell(expense.date_incurred),
      textCell(expense.description),
      ...[amount, tax, amount - tax].map(twoDecimals),
      textCell(expense.vendor),
      textCell(known ? t(known.labelKey) : category || t('expenseCategories.uncategorised')),
      textCell(formatTaxLineForExport(getTaxLine(category, country))),
      textCell(expense.gst_code),
      expense.is_capital ? 'yes' : '',
    ];
  });
  return fileOf(t('tax.expenseCsvHeader', { tax: cfg.taxLabel }), lines);
}

interface Source {
  businessName?: string | null;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
}

export const getCSVFilename = (source: Source): string => fileName('Income', source);

export const getExpenseCSVFilename = (source: Source): string => fileName('Expenses', source);

/**
 * A null key is replaced by a word, so a file for all time ends in `all_to_time.csv`.
 */
const fileName = (kind: string, { businessName, startKey, endKey }: Source) =>
  `Tavrel_${kind}_${businessName ? `${asFileName(businessName)}_` : ''}${startKey ?? 'all'}_to_${endKey ?? 'time'}.csv`;

/** Adds a last row with the business and the period, as the file may be renamed. */
export function withSource(csv: string, source: Source, country?: string | null): string {
  const { businessName, startKey, endKey } = source;
  const period = startKey && endKey ? daysInWords({ startKey, endKey }, country) : t('tax.allTime');
  const cells = [businessName ?? '', t('pnl.period', { period })].map(textCell);
  return withLastRow(csv, columnCountOf(csv), cells);
}

/**
 * `join` adds bare commas and escapes nothing, so cells must be escaped before they get here.
 */
const fileOf = (header: string, lines: readonly string[][]): string =>
  `${header}\n${lines.map((cells) => cells.join()).join('\n')}\n`;

/** Turns a moment into its day in the business's time zone. A day stays as it is. */
export function dayCell(value: string | null): string {
  // This check comes first because `Date.parse` reads a plain day as midnight UTC, which is still
  // the day before in a time zone west of Greenwich.
  if (isIsoDay(value)) return value;
  // Null, empty and unreadable values give an empty cell instead of an error.
  return value && !Number.isNaN(Date.parse(value)) ? getIsoDateInTz(resolveBusinessTz(), value) : '';
}
