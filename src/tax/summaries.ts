import { embeddedRow } from '@/core/embedded';
import { fieldsOf } from '@/core/json';
import { fromCents, readStoredAmount, round2Money, toCents } from '@/core/money';
import { isOneOf, type PaymentStatus, RECEIVED_STATES } from '@/core/states';
import type { Expense } from '@/expenses/types';
import { t } from '@/i18n/messages';
import type { TaxConfig } from '@/i18n/tax';
import {
  countedExpenses,
  expenseClaimableTax,
  type ExpenseReviewColumn,
  type ExpenseTaxColumns,
} from '../../supabase/functions/_shared/expenses';
import { calculateProcessingFee } from '../../supabase/functions/_shared/fees/fees';
import { calculateTaxAmounts } from '../../supabase/functions/_shared/taxSplit';
import type {
  ExpenseStats,
  IncomeInvoice,
  IncomeRow,
  IncomeStats,
  IncomeSummary,
  RefundRow,
  ReportMode,
} from './types';

// The figures of the tax reports. Received amounts are rounded only after they are summed.

export const lacksAmount = ({ amount }: Pick<Expense, 'amount'>): boolean =>
  amount === null || !Number.isFinite(Number(amount));

export function summariseExpenses(
  expenses: readonly (ExpenseTaxColumns & ExpenseReviewColumn)[],
  cfg: TaxConfig,
  isRegistered: boolean,
  mode: ReportMode = 'ledger',
): ExpenseStats {
  const counted = countedExpenses(expenses);
  let [total, tax] = [0, 0];
  for (const expense of counted) {
    // In "live" mode, expenses without a GST code have claimable tax even if the business isn't registered.
    const claims = isRegistered || (mode === 'live' && !expense.gst_code);
    total += readStoredAmount(expense.amount);
    tax += expenseClaimableTax(expense, cfg, claims);
  }
  return {
    totalExGst: round2Money(total - tax),
    gstPaid: round2Money(tax),
    count: counted.length,
    missingAmount: counted.filter(lacksAmount).length,
  };
}

/** The payment states of jobs whose money came in. Refunds are subtracted in rows of their own. */
export const CASH_RECEIPT_STATUSES = RECEIVED_STATES;

/**
 * A refunded job counts as income only if it has an invoice: then a row for the refund subtracts the money again.
 * Without an invoice, nothing would.
 */
const COUNTED_WITH_INVOICE: PaymentStatus[] = ['refunded', 'refund_pending'];

const isReceived = ({ payment_status, invoice_id }: IncomeRow) =>
  isOneOf(CASH_RECEIPT_STATUSES, payment_status) &&
  (!!invoice_id || !COUNTED_WITH_INVOICE.includes(payment_status));

/** Keeps one job for each invoice. If the invoice has no amounts, all its jobs count, with their own prices. */
export function uniqueIncomeRecords(rows: readonly IncomeRow[]): IncomeRow[] {
  const seen = new Set<string>();
  return rows.filter((row) => {
    const invoice = embeddedRow(row.invoice);
    const invoiceId = invoice?.id ?? row.invoice_id;
    if (!invoiceId || isMissing(invoice?.total_amount) || isMissing(invoice?.gst_amount)) return true;
    const isFirst = !seen.has(invoiceId);
    seen.add(invoiceId);
    return isFirst;
  });
}

const isMissing = (amount: number | null | undefined): amount is null | undefined =>
  (amount ?? null) === null;

export type TaxTerms = Pick<IncomeOptions, 'cfg' | 'isRegistered' | 'country'>;

interface Received {
  total: number;
  /** The country's tax in `total`. */
  tax: number;
  provincialTax: number;
}

/** What was received for a row, and the taxes in it. Without an invoice, both come from the job's price. */
export function receivedFor(row: IncomeRow, { cfg, isRegistered }: TaxTerms): Received {
  // Received money includes the tax, also where prices don't.
  const taxIn = (amount: number) => calculateTaxAmounts(amount, true, isRegistered, cfg.taxRate).gst;
  const invoice = embeddedRow(row.invoice);
  if (!invoice || isMissing(invoice.total_amount)) {
    const total = readStoredAmount(row.price);
    return { total, tax: taxIn(total), provincialTax: 0 };
  }
  const total = readStoredAmount(invoice.total_amount);
  const tax = isMissing(invoice.gst_amount) ? taxIn(total) : readStoredAmount(invoice.gst_amount);
  return { total, tax, provincialTax: readStoredAmount(invoice.secondary_tax_amount) };
}

/** The name of the provincial tax on the rows' invoices. Null if none has such a tax. */
export function provincialTaxName(rows: readonly Pick<IncomeRow, 'invoice'>[]): string | null {
  const taxed = rows
    .map((row) => embeddedRow(row.invoice))
    .filter((invoice) => invoice?.secondary_tax_amount);
  if (!taxed.length) return null;
  return (
    taxed.find((invoice) => invoice?.secondary_tax_label)?.secondary_tax_label ?? t('settings.provincialTax')
  );
}

/** The card fee that the business paid. Where none is recorded, it is estimated. */
function feeOf(row: IncomeRow, total: number, country: TaxTerms['country']): number {
  const recorded = readStoredAmount(embeddedRow(row.invoice)?.stripe_fee);
  if (recorded > 0) return recorded;
  const isPassedOn = row.pass_fees_to_client ?? embeddedRow(row.client)?.pass_fees ?? true;
  return row.stripe_payment_intent_id && !isPassedOn
    ? calculateProcessingFee(total, false, null, country).fee
    : 0;
}

export interface IncomeOptions {
  cfg: TaxConfig;
  isRegistered: boolean;
  country?: string | null;
  /** The names of refunds, and of invoices without a description. */
  labels: { seasonal: string; invoice: string; refund: string };
}

/** `invoices` are those that no job row includes. */
export function summariseIncome(
  jobRows: readonly IncomeRow[],
  invoices: readonly IncomeInvoice[],
  options: IncomeOptions,
  refunds: readonly RefundRow[] = [],
  mode: ReportMode = 'ledger',
): IncomeSummary {
  const countedJobs = jobRows.filter((row) => mode === 'live' || isReceived(row));
  const invoiceRows = invoices.map((invoice) => invoiceRow(invoice, options.labels));
  const made = refunds.map(roundedRefund).filter(isMade);
  const refundRows = made.map((refund) => refundRow(refund, options.labels.refund));

  let [gross, tax, provincialTax, fees] = [0, 0, 0, 0];
  for (const row of [...uniqueIncomeRecords(countedJobs), ...invoiceRows]) {
    const received = receivedFor(row, options);
    gross += received.total;
    tax += received.tax;
    provincialTax += received.provincialTax;
    fees += feeOf(row, received.total, options.country);
  }
  let [refundGross, refundGst] = [0, 0];
  for (const refund of made) {
    refundGross += refund.amount;
    refundGst += refund.gst + refund.provincialTax;
    tax -= refund.gst;
    provincialTax -= refund.provincialTax;
    fees -= refund.feeReversal;
  }
  gross -= refundGross;
  const allTax = tax + provincialTax;
  const provincialName = provincialTaxName([...countedJobs, ...invoiceRows, ...refundRows]);

  // In "live" mode, some figures are rounded only where they are shown.
  const shown = mode === 'live' ? Number : round2Money;
  const stats: IncomeStats = {
    gross: shown(gross),
    gst: shown(tax),
    provincialTax: provincialName === null ? null : { name: provincialName, amount: shown(provincialTax) },
    net: shown(gross - allTax),
    count: countedJobs.length + invoiceRows.length,
    totalFees: round2Money(fees),
    netReceived: round2Money(gross - fees - (options.cfg.taxReclaimable ? 0 : allTax)),
    refundGross: round2Money(refundGross),
    refundGst: round2Money(refundGst),
    refundCount: made.length,
  };
  return { jobRows: countedJobs, virtualRows: [...invoiceRows, ...refundRows], stats };
}

function invoiceRow(invoice: IncomeInvoice, labels: IncomeOptions['labels']): IncomeRow {
  const { total_amount, gst_amount, secondary_tax_amount, secondary_tax_label, stripe_fee } = invoice;
  const [firstItem] = Array.isArray(invoice.items) ? invoice.items : [];
  const { description } = fieldsOf(firstItem);
  const usualName = invoice.seasonal_plan_id ? labels.seasonal : labels.invoice;
  return {
    id: `inv-${invoice.id}`,
    price: readStoredAmount(total_amount),
    service_type: typeof description === 'string' ? description : usualName,
    completed_at: invoice.created_at,
    paid_at: invoice.paid_at ?? invoice.created_at,
    payment_status: 'paid',
    stripe_payment_intent_id: null,
    client: invoice.client,
    invoice: { total_amount, gst_amount, secondary_tax_amount, secondary_tax_label, stripe_fee },
  };
}

const roundedRefund = (refund: RefundRow) => ({
  ...refund,
  amount: round2Money(refund.amount),
  gst: Math.max(0, round2Money(refund.gst)),
  provincialTax: Math.max(0, round2Money(refund.provincialTax ?? 0)),
  feeReversal: Math.max(0, refund.feeReversal ?? 0),
});

const isMade = ({ amount, status = 'succeeded' }: RefundRow) => amount > 0 && status === 'succeeded';

function refundRow(refund: ReturnType<typeof roundedRefund>, service_type: string): IncomeRow {
  const { invoiceId, refundedAt, amount, gst, provincialTax, feeReversal } = refund;
  return {
    id: `refund-${invoiceId}-${refundedAt}`,
    price: -amount,
    service_type,
    completed_at: refundedAt,
    paid_at: refundedAt,
    payment_status: 'refunded',
    stripe_payment_intent_id: null,
    client: null,
    invoice: {
      total_amount: -amount,
      gst_amount: -gst,
      secondary_tax_amount: -provincialTax,
      stripe_fee: -feeReversal,
    },
  };
}

/**
 * How much of a fully refunded invoice is missing from the successful refunds. Returns 0 if a refund has failed, and
 * the successful and pending refunds add up to less than `total`.
 */
export function uncoveredFullRefund(
  total: number | null,
  recorded: readonly Pick<RefundRow, 'amount' | 'status'>[],
): number {
  const totalCents = toCents(total);
  const centsOf = (...states: RefundRow['status'][]) =>
    recorded.reduce((sum, { amount, status }) => sum + (states.includes(status) ? toCents(amount) : 0), 0);
  const made = centsOf('succeeded');
  const hasFailed = recorded.some(({ status }) => status === 'failed' || status === 'canceled');
  if (hasFailed && made + centsOf('pending', 'requires_action') < totalCents) return 0;
  return fromCents(Math.max(0, totalCents - made));
}

/** The tax in a refund, in proportion to the invoice. */
export function refundTaxShare(amount: number, invoiceTotal: number | null, invoiceTax: number): number {
  const total = readStoredAmount(invoiceTotal);
  return total > 0 ? round2Money(invoiceTax * Math.min(1, amount / total)) : 0;
}
