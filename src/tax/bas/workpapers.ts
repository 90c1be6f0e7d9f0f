import { twoDecimals } from '@/core/money';
import { asFileName, shareCsv } from '@/core/shareCsv';
import { textCell } from '@/core/spreadsheet';
import { inEnglish, type PluralKey, t, type TextKey, tPlural } from '@/i18n/messages';
import type { BasReport, BasWarning } from './basData';
import { BAS_FULL_LABEL_ORDER, BAS_LABEL_NAME_KEYS, BAS_LABEL_ORDER } from './labels';

// The figures with the sales and purchases behind them, as a file for the accountant

const WARNING_KEYS = new Map<string, TextKey>([
  ['not_registered', 'bas.warnNotRegistered'],
  ['period_open', 'bas.warnPeriodOpen'],
  ['lines_truncated', 'bas.warnLinesTruncated'],
]);

const COUNTED_WARNING_KEYS = new Map<string, PluralKey>([
  ['zero_gst_sales', 'bas.warnZeroGstSales'],
  ['gst_not_standard_share', 'bas.warnGstNotStandardShare'],
  ['surcharge_without_gst', 'bas.warnSurchargeWithoutGst'],
  ['estimated_job_gst', 'bas.warnEstimatedJobGst'],
  ['undated_receipts', 'bas.warnUndatedReceipts'],
  ['refunded_jobs_without_invoice', 'bas.warnRefundedJobsWithoutInvoice'],
  ['refunds_needing_review', 'bas.warnRefundsNeedingReview'],
  ['expenses_missing_amount', 'bas.warnExpensesMissingAmount'],
  ['expenses_held_for_review', 'bas.warnExpensesHeld'],
]);

/** A newer backend's warning that this app doesn't know shows as its code. */
export function basWarningText(
  { code, count = 0, amount = 0, ends = '' }: BasWarning,
  formatMoney: (amount: number) => string,
): string {
  const counted = COUNTED_WARNING_KEYS.get(code);
  if (counted) return tPlural(counted, count, { amount: formatMoney(amount) });
  const key = WARNING_KEYS.get(code);
  return key ? t(key, { ends }) : code;
}

const SALE_HEADINGS = [
  'bas.csvColKind',
  'bas.csvColDate',
  'bas.csvColDateSource',
  'bas.csvColReference',
  'bas.csvColClient',
  'bas.csvColDescription',
  'bas.csvColStatus',
  'bas.csvColTotal',
  'bas.csvColGst',
  'bas.csvColGstFree',
  'bas.csvColEstimated',
  'bas.csvColFee',
  'bas.csvColId',
] as const;

const PURCHASE_HEADINGS = [
  'bas.csvColDate',
  'bas.csvColVendor',
  'bas.csvColDescription',
  'bas.csvColCategory',
  'bas.csvColGstCode',
  'bas.csvColCapital',
  'bas.csvColAmount',
  'bas.csvColGst',
  'bas.csvColReceipt',
  'bas.csvColSource',
  'bas.csvColId',
] as const;

type Cell = string | number | null | undefined;

export function basWorkpapersCsv(report: BasReport): string {
  const { period, business, labels, labels_whole, lodgement, warnings, sales, purchases } = report;
  const rows: Cell[][] = [
    [t('bas.csvReportTitle'), business.name, business.abn && `${t('bas.csvAbn')} ${business.abn}`],
    [
      t('bas.csvPeriod'),
      period.start,
      period.end,
      t(period.basis === 'cash' ? 'bas.basisCash' : 'bas.basisAccrual'),
      t('bas.csvG1IncludesGst'),
    ],
    [],
    [t('bas.csvLabel'), t('bas.csvLabelName'), t('bas.csvWholeDollars'), t('bas.csvExact')],
    ...[...BAS_LABEL_ORDER, ...BAS_FULL_LABEL_ORDER].map((label) => [
      label === 'net' ? '' : label,
      t(BAS_LABEL_NAME_KEYS[label]),
      labels_whole[label],
      twoDecimals(labels[label]),
    ]),
    ...(lodgement
      ? [[t('bas.csvLodged'), lodgement.lodged_at, lodgement.lodged_by_kind, lodgement.note]]
      : []),
    ...warnings.map((warning) => [t('bas.csvWarning'), basWarningText(warning, twoDecimals)]),
    [],
    [t('bas.csvSalesHeader')],
    SALE_HEADINGS.map((key) => t(key)),
    ...sales.map((sale) => [
      sale.kind,
      sale.date,
      sale.date_source,
      sale.reference,
      sale.client,
      sale.description,
      sale.status,
      twoDecimals(sale.total),
      twoDecimals(sale.gst),
      yesCell(sale.gst_free),
      yesCell(sale.estimated_gst),
      twoDecimals(sale.fee),
      sale.id,
    ]),
    [],
    [t('bas.csvPurchasesHeader')],
    PURCHASE_HEADINGS.map((key) => t(key)),
    ...purchases.map((purchase) => [
      purchase.date,
      purchase.vendor,
      purchase.description,
      purchase.category,
      purchase.gst_code,
      yesCell(purchase.is_capital),
      purchase.amount === null ? null : twoDecimals(purchase.amount),
      twoDecimals(purchase.gst),
      yesCell(purchase.has_receipt),
      purchase.source,
      purchase.id,
    ]),
  ];
  return `${rows.map((cells) => cells.map(cellOf).join()).join('\n')}\n`;
}

/** The same in every language. */
const yesCell = (isSo: boolean) => (isSo ? 'yes' : '');

/** Leaves numbers as they are: `textCell` would turn negative ones into text. */
function cellOf(cell: Cell): string {
  const text = String(cell ?? '');
  return /^-?\d+(\.\d+)?$/.test(text) ? text : textCell(text);
}

export async function shareBasWorkpapers(report: BasReport): Promise<void> {
  const { start, end } = report.period;
  const { name } = report.business;
  const outcome = await shareCsv(
    `Tavrel_BAS_${name ? `${asFileName(name)}_` : ''}${start}_to_${end}.csv`,
    inEnglish(() => basWorkpapersCsv(report)),
  );
  if (outcome === 'unavailable') throw new Error('share_unavailable');
}
