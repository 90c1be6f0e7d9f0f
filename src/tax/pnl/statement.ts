import { getIsoDateInTz } from '@/core/businessDay';
import { amountWithCents, round2Money } from '@/core/money';
import { getExpenseCategory } from '../expenseCategories';
import { mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { getLanguage, t, type TextKey } from '@/i18n/messages';
import { getCurrencySymbol, taxName } from '@/i18n/tax';
import { buildProfitAndLoss, humaniseCategory } from '../profitAndLoss';
import { daysInWords } from '../report/periodRange';
import type { ProfitAndLoss, ReportProfile, TaxReport } from '../types';
import { reportLedgerWarning } from './ledgerWarning';

// The statement of profit and loss in words: its lines, its notes and how it writes money.

export interface PnlExportContext {
  businessName: string | null;
  /** The period's days. For all time, the period's name. */
  periodLabel: string;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
  currencySymbol: string;
  taxLabel: string;
  /** Today, in words. */
  createdOn: string;
  ledgerUnavailable: boolean;
  periodHasRefunds: boolean;
}

type Period = Pick<PnlExportContext, 'periodLabel' | 'startKey' | 'endKey'>;

export const pnlContext = (
  { periodLabel, startKey, endKey }: Period,
  { businessName, country, tzid }: Pick<ReportProfile, 'businessName' | 'country' | 'tzid'>,
  { ledgerUnavailable, periodHasRefunds }: Pick<TaxReport, 'ledgerUnavailable' | 'periodHasRefunds'>,
): PnlExportContext => ({
  businessName,
  periodLabel: startKey && endKey ? daysInWords({ startKey, endKey }, country) : periodLabel,
  startKey,
  endKey,
  currencySymbol: getCurrencySymbol(country),
  taxLabel: taxName(country),
  createdOn: mediumDay(getIsoDateInTz(tzid, new Date()), getDateLocale(country)),
  ledgerUnavailable,
  periodHasRefunds,
});

export const profitAndLossOf = (
  { income, expenses, crew, crewUnavailable }: TaxReport,
  terms: Pick<ReportProfile, 'cfg' | 'isRegistered'>,
  includeCrewEstimate: boolean,
): ProfitAndLoss =>
  buildProfitAndLoss({
    ...terms,
    income: income.stats,
    expenses,
    crewEstimate: crew,
    crewUnavailable,
    includeCrewEstimate,
  });

/** Whether some crew pay is only estimated. Also true if the user has left the estimate out of the profit. */
export const hasEstimate = ({ crew }: Pick<ProfitAndLoss, 'crew'>): boolean =>
  crew.source === 'estimate' || crew.source === 'mixed';

export interface PnlRow {
  label: string;
  /** Costs are below 0. */
  amount: number;
  /** Part of an amount above. */
  detail: boolean;
  /** The last row: the net profit. */
  total: boolean;
}

export function pnlRows(pnl: ProfitAndLoss, taxLabel: string): PnlRow[] {
  const { crew } = pnl;
  const tax = { tax: taxLabel };
  const row = (label: string, amount: number) => ({ label, amount, detail: false, total: false });
  const detail = (label: string, cost: number) => ({ ...row(label, -cost), detail: true });

  const rows = [row(t('pnl.income', tax), pnl.income)];
  if (pnl.refunds > 0) rows.push(row(t('pnl.refunds', tax), -pnl.refunds));
  rows.push(row(t('pnl.cardFees'), -pnl.cardFees), row(t('pnl.expenses'), -pnl.expensesTotal));
  if (pnl.grouped) {
    rows.push(
      ...pnl.expenseLines.map(({ key, raw, amount }) => detail(expenseLineLabel(key, raw, true), amount)),
    );
  }
  if (crew.source !== 'none') rows.push(row(crewLineLabel(pnl), -crew.amount));
  if (crew.source === 'mixed') rows.push(detail(t('pnl.crewRecordedPart'), crew.actual));
  if (crew.source !== 'none' && !crew.excluded) {
    for (const { name, hours, pay } of crew.members) {
      if (pay !== null) rows.push(detail(t('pnl.memberHours', { name, hours: hours.toFixed(1) }), pay));
    }
  }
  return [...rows, { ...row(netProfitLabel(pnl), pnl.netProfit), total: true }];
}

export const netProfitLabel = ({ complete }: Pick<ProfitAndLoss, 'complete'>): string =>
  t(complete ? 'pnl.netProfit' : 'pnl.netProfitIncomplete');

/** If not `grouped`, a single line stands for all expenses. */
export function expenseLineLabel(key: string | null, raw: string | null, grouped: boolean): string {
  if (!grouped) return t('pnl.expenses');
  if (key === null) return t('pnl.uncategorised');
  // The stored category is in English already.
  const known = getLanguage() === 'en' ? null : getExpenseCategory(key);
  return known ? t(known.labelKey) : humaniseCategory(raw ?? key);
}

const CREW_LABELS: Record<ProfitAndLoss['crew']['source'], TextKey> = {
  actual: 'pnl.crewPayRecorded',
  estimate: 'pnl.crewPayEstimated',
  mixed: 'pnl.crewPayMixed',
  none: 'pnl.crewPay',
};

export const crewLineLabel = ({ crew }: Pick<ProfitAndLoss, 'crew'>): string => t(CREW_LABELS[crew.source]);

export interface PnlNote {
  /** The note's topic. Screens skip notes whose topic they show elsewhere. */
  about: keyof typeof NOTE_KEYS | 'ledger';
  text: string;
}

const NOTE_KEYS = {
  crewUnavailable: 'pnl.crewUnavailable',
  crewNoRate: 'pnl.crewNoRatePdf',
  estimateExcluded: 'pnl.estimateExcludedPdf',
  estimate: 'pnl.estimateCoverNote',
  refunds: 'pnl.refundsNote',
  missingAmount: 'pnl.missingAmountPdf',
  salesTax: 'pnl.salesTaxNote',
  provincialTax: 'pnl.salesTaxNote',
  worksheet: 'pnl.worksheetNote',
} satisfies Record<string, TextKey>;

export function notesOf(pnl: ProfitAndLoss, context: PnlExportContext): PnlNote[] {
  const { crew, expensesMissingAmount, taxCollected, provincialTax } = pnl;
  const money = (amount: number) => formatPnlMoney(amount, context);
  const note = (isShown: boolean, about: keyof typeof NOTE_KEYS, words = {}): PnlNote[] =>
    isShown ? [{ about, text: t(NOTE_KEYS[about], words) }] : [];
  const ledger = { about: 'ledger', text: reportLedgerWarning(context.periodHasRefunds) } as const;
  return [
    ...(context.ledgerUnavailable ? [ledger] : []),
    ...note(crew.unavailable, 'crewUnavailable'),
    ...note(crew.missingRateNames.length > 0, 'crewNoRate', { names: crew.missingRateNames.join(', ') }),
    ...note(crew.excluded, 'estimateExcluded', { amount: money(crew.estimate) }),
    ...note(hasEstimate(pnl), 'estimate'),
    ...note(pnl.refunds > 0, 'refunds'),
    ...note(expensesMissingAmount > 0, 'missingAmount', { count: expensesMissingAmount }),
    ...note(taxCollected !== 0, 'salesTax', { tax: context.taxLabel, amount: money(taxCollected) }),
    ...(provincialTax
      ? note(true, 'provincialTax', { tax: provincialTax.name, amount: money(provincialTax.amount) })
      : []),
    ...note(true, 'worksheet'),
  ];
}

export const pnlNotes = (pnl: ProfitAndLoss, context: PnlExportContext): string[] =>
  notesOf(pnl, context).map(({ text }) => text);

/** "$1,234.50", and "−$12.50" below 0 with a real minus sign */
export function formatPnlMoney(
  amount: number,
  { currencySymbol }: Pick<PnlExportContext, 'currencySymbol'>,
): string {
  const rounded = round2Money(amount);
  return (rounded < 0 ? '\u2212' : '') + amountWithCents(Math.abs(rounded), currencySymbol);
}
