import { Temporal } from 'temporal-polyfill';
import { getClient } from '@/core/backend/state';
import { getBusinessDateOffset, resolveBusinessTz } from '@/core/businessDay';
import type { Row } from '@/core/database';
import { fieldsOf } from '@/core/json';
import { readStoredAmount } from '@/core/money';
import { dataOf, messageOf, withTimeout } from '@/core/net';
import { compareTexts } from '@/core/compareTexts';
import { readReportPages } from '@/core/readAllPages';
import { PAID_INVOICE_STATUSES } from '@/core/states';
import { loadTeamWithRates } from '@/core/teamDirectory';
import { hoursReader } from '@/hours/formerStays';
import { t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { countedExpenses } from '../../supabase/functions/_shared/expenses';
import type { CrewEstimate } from '../../supabase/functions/_shared/hours/crewPay';
import { readCrewEstimate } from '../../supabase/functions/_shared/hours/records';
import { splitTax } from '../../supabase/functions/_shared/tax';
import {
  CASH_RECEIPT_STATUSES,
  refundTaxShare,
  summariseExpenses,
  summariseIncome,
  uncoveredFullRefund,
} from './summaries';
import type { RefundRow, ReportMode, ReportProfile, TaxReport } from './types';

const READ_MS = 15_000;

export async function fetchReportProfile(businessId: string): Promise<ReportProfile> {
  const { data } = await withTimeout(
    getClient()
      .from('profiles')
      .select('business_name, is_gst_registered, tzid, country, custom_tax_rate')
      .eq('id', businessId)
      .maybeSingle(),
    READ_MS,
  );
  if (!data) throw new Error('profile_unavailable');
  return {
    businessName: data.business_name?.trim() || null,
    isRegistered: data.is_gst_registered,
    country: data.country ?? undefined,
    customTaxRate: data.custom_tax_rate,
    tzid: resolveBusinessTz(data.tzid),
    cfg: getTaxConfig(data.country, data.custom_tax_rate),
  };
}

export interface ReportRequest {
  businessId: string;
  profile: ReportProfile;
  /** The first and last day, as "2025-07-01". Null leaves that end open. */
  startKey: string | null;
  endKey: string | null;
  /** Whether to estimate what the crew's hours cost. */
  includeCrew: boolean;
  /** Replaces the estimate from the crew's hours, for a reader who may not see them. */
  crewOf?: (request: ReportRequest, figures: Promise<Figures>) => Promise<TaxReport['crew']>;
  /** Returns false once nobody waits for the report. */
  isCurrent?: () => boolean;
}

/** Null if `isCurrent` has returned false. */
export async function loadTaxReport(request: ReportRequest): Promise<TaxReport | null> {
  const { isCurrent = () => true } = request;
  try {
    const loading = loadFigures(request);
    const [figures, crew] = await Promise.all([loading, loadCrew(request, loading)]);
    return isCurrent() ? { ...figures, ...crew } : null;
  } catch (failure) {
    if (isCurrent()) throw failure;
    return null;
  }
}

type Figures = Omit<TaxReport, 'crew' | 'crewUnavailable'>;

/** Until this time, a region's backend is treated as having no table of refunds. */
const noLedgerUntil = new WeakMap<object, number>();
const NO_LEDGER_MS = 5 * 60_000;

async function loadFigures(request: ReportRequest): Promise<Figures> {
  const client = getClient();
  if (Date.now() >= (noLedgerUntil.get(client) ?? 0)) {
    try {
      const [refunds, rows] = await Promise.all([fetchRefunds(request), fetchRows(request, 'ledger')]);
      return figuresOf(request, rows, refunds, 'ledger');
    } catch (failure) {
      if (!isMissingTable(failure)) throw failure;
      noLedgerUntil.set(client, Date.now() + NO_LEDGER_MS);
    }
  }
  const [periodHasRefunds, rows] = await Promise.all([
    hasRefundIndicators(request),
    fetchRows(request, 'live'),
  ]);
  return { ...figuresOf(request, rows, [], 'live'), periodHasRefunds };
}

/** Whether the table of refunds is missing. The last code is for reads that join it to another table. */
const isMissingTable = (failure: unknown): boolean =>
  ['PGRST205', '42P01', 'PGRST200'].includes(Object(failure).code) &&
  messageOf(failure).includes('invoice_refunds');

function figuresOf(
  { profile }: ReportRequest,
  { jobs, invoices, expenses, hasCharged }: Awaited<ReturnType<typeof fetchRows>>,
  refunds: RefundRow[],
  mode: ReportMode,
): Figures {
  const { cfg, country } = profile;
  const billed = [...jobs.map(({ invoice }) => invoice), ...invoices];
  const isRegistered = hasCharged || billed.some((invoice) => (invoice?.gst_amount ?? 0) > 0);
  const labels = {
    seasonal: t('tax.seasonalBillingLabel'),
    invoice: t('term.invoice'),
    refund: t('tax.refundRowLabel'),
  };
  return {
    isRegistered,
    income: summariseIncome(jobs, invoices, { cfg, isRegistered, country, labels }, refunds, mode),
    expenses: countedExpenses(expenses),
    expenseStats: summariseExpenses(expenses, cfg, isRegistered, mode),
    ledgerUnavailable: mode === 'live',
    periodHasRefunds: false,
  };
}

/** Filters for moments within the report's days, in the business's time zone. Empty for all time. */
function boundsOf({ startKey, endKey, profile }: ReportRequest): string[] {
  const startOf = (day: string) =>
    new Date(Temporal.PlainDate.from(day).toZonedDateTime(profile.tzid).epochMilliseconds).toISOString();
  return [
    ...(startKey ? [`gte."${startOf(startKey)}"`] : []),
    ...(endKey ? [`lt."${startOf(getBusinessDateOffset(endKey, 1))}"`] : []),
  ];
}

/** Keeps only rows with one of `moments` within the report's days. */
function within<Narrowed extends { or: (filters: string) => Narrowed }>(
  request: ReportRequest,
  query: Narrowed,
  /** Each names a column, with filters that the row must match too. */
  ...moments: [column: string, ...conditions: string[]][]
): Narrowed {
  const bounds = boundsOf(request);
  if (!bounds.length) return query;
  const filters = moments.map(
    ([column, ...conditions]) =>
      `and(${[...conditions, ...bounds.map((bound) => `${column}.${bound}`)].join()})`,
  );
  return query.or(filters.join());
}

const JOB_COLUMNS = `id, invoice_id, price, service_type, completed_at, payment_status, paid_at, paid_taxes,
  stripe_payment_intent_id, pass_fees_to_client, client:clients(id, name, pass_fees),
  invoice:invoices!jobs_invoice_id_fkey(id, stripe_fee, gst_amount, secondary_tax_amount,
    secondary_tax_label, total_amount)` as const;

const INVOICE_COLUMNS =
  `id, total_amount, gst_amount, secondary_tax_amount, secondary_tax_label, stripe_fee, created_at,
  paid_at, items, seasonal_plan_id, client:clients(id, name, pass_fees), jobs!jobs_invoice_id_fkey(id)` as const;

/** Listed by name, as accountants on our site may not read whole rows. */
const EXPENSE_COLUMNS =
  `id, description, vendor, category, amount, gst_included, gst_code, gst_amount, is_capital,
  date_incurred, receipt_url, needs_review` as const;

async function fetchRows(request: ReportRequest, mode: ReportMode) {
  const { businessId, isCurrent, profile } = request;
  const isLive = mode === 'live';
  const jobs = () =>
    within(
      request,
      getClient()
        .from('jobs')
        .select(JOB_COLUMNS)
        .eq('user_id', businessId)
        .not('archived', 'is', true)
        .in('payment_status', isLive ? ['paid', 'no_invoice'] : CASH_RECEIPT_STATUSES),
      ['paid_at'],
      ['completed_at', 'paid_at.is.null'],
    )
      .order('completed_at')
      .order('id');
  const invoices = () =>
    within(
      request,
      getClient()
        .from('invoices')
        .select(INVOICE_COLUMNS)
        .eq('user_id', businessId)
        .neq('type', 'quote')
        .in('status', isLive ? ['paid'] : PAID_INVOICE_STATUSES)
        // The first two filters skip archived and prepaid jobs, and the third keeps invoices that have no other jobs.
        // The amounts of invoices with other jobs come with the rows of these jobs.
        .not('jobs.archived', 'is', true)
        .neq('jobs.payment_status', 'prepaid')
        .is('jobs', null),
      ['paid_at'],
      ...(isLive ? [] : [['created_at', 'paid_at.is.null'] as [string, string]]),
    ).order('id');
  const expenses = () =>
    getClient()
      .from('expenses')
      .select(EXPENSE_COLUMNS)
      .eq('user_id', businessId)
      .gte('date_incurred', request.startKey ?? '-infinity')
      .lte('date_incurred', request.endKey ?? 'infinity')
      .order('id');
  const [jobRows, invoiceRows, expenseRows, hasCharged] = await Promise.all([
    readReportPages(jobs, isCurrent, (a, b) =>
      compareTexts(a.completed_at ?? 'none', b.completed_at ?? 'none'),
    ),
    readReportPages(invoices, isCurrent),
    readReportPages(expenses, isCurrent),
    profile.isRegistered || checkIssuedWithTax(request),
  ]);
  return { jobs: jobRows.map(withPaidTaxes), invoices: invoiceRows, expenses: expenseRows, hasCharged };
}

/** Splits off the tax of a job that was paid without an invoice. Some payments have no stored tax rates. */
function withPaidTaxes<Job extends Pick<Row<'jobs'>, 'price' | 'paid_taxes'>>({ paid_taxes, ...job }: Job) {
  if (!paid_taxes) return job;
  const { rate, second_rate, second_label } = fieldsOf(paid_taxes);
  const { total, gst, secondaryTax } = splitTax(
    job.price,
    readStoredAmount(rate),
    readStoredAmount(second_rate),
    true,
  );
  const invoice = {
    total_amount: total,
    gst_amount: gst,
    secondary_tax_amount: secondaryTax,
    secondary_tax_label: typeof second_label === 'string' ? second_label : null,
    stripe_fee: 0,
  };
  return { ...job, invoice };
}

/**
 * Whether the business issued invoices with tax in these days, paid or not. It may have given up its registration
 * since.
 */
async function checkIssuedWithTax({ businessId, startKey, endKey }: ReportRequest): Promise<boolean> {
  const issued = getClient()
    .from('invoices')
    .select('id')
    .eq('user_id', businessId)
    .eq('type', 'invoice')
    .gt('gst_amount', 0)
    .not('status', 'in', '(draft,void)')
    .gte('issue_date', startKey ?? '-infinity')
    .lte('issue_date', endKey ?? 'infinity');
  return (await dataOf(issued.limit(1), READ_MS)).length > 0;
}

async function fetchRefunds(request: ReportRequest): Promise<RefundRow[]> {
  const { businessId, isCurrent } = request;
  const recorded = () =>
    within(
      request,
      getClient()
        .from('invoice_refunds')
        .select(
          `invoice_id, amount, fee_reversal, refunded_at, status,
          invoice:invoices(total_amount, gst_amount, secondary_tax_amount)`,
        )
        .eq('user_id', businessId)
        .eq('status', 'succeeded')
        .not('refunded_at', 'is', null),
      ['refunded_at'],
    )
      .order('refunded_at')
      .order('id');
  const refundedInFull = () =>
    within(
      request,
      getClient()
        .from('invoices')
        .select(
          `id, total_amount, gst_amount, secondary_tax_amount, refunded_at, invoice_refunds(amount, status)`,
        )
        .eq('user_id', businessId)
        .neq('type', 'quote')
        .eq('status', 'refunded')
        .not('refunded_at', 'is', null),
      ['refunded_at'],
    ).order('id');
  const [refunds, invoices] = await Promise.all([
    readReportPages(recorded, isCurrent, (a, b) => compareTexts(a.refunded_at!, b.refunded_at!)),
    readReportPages(refundedInFull, isCurrent),
  ]);
  return [
    ...refunds.map(({ invoice_id, amount, fee_reversal, refunded_at, status, invoice }) => ({
      invoiceId: invoice_id,
      amount,
      ...taxesIn(amount, invoice),
      refundedAt: refunded_at!,
      feeReversal: fee_reversal ?? 0,
      status,
    })),
    // The amount is 0 if recorded refunds cover the invoice. Summaries skip such rows.
    ...invoices.map((invoice) => {
      const amount = uncoveredFullRefund(invoice.total_amount, invoice.invoice_refunds);
      return {
        invoiceId: invoice.id,
        amount,
        ...taxesIn(amount, invoice),
        refundedAt: invoice.refunded_at!,
      };
    }),
  ];
}

type TaxedInvoice = Pick<Row<'invoices'>, 'total_amount' | 'gst_amount' | 'secondary_tax_amount'>;

const taxesIn = (refund: number, { total_amount, gst_amount, secondary_tax_amount }: TaxedInvoice) => ({
  gst: refundTaxShare(refund, total_amount, gst_amount),
  provincialTax: refundTaxShare(refund, total_amount, secondary_tax_amount ?? 0),
});

/** Whether the period's invoices suggest refunds, for a backend without a table of refunds. */
async function hasRefundIndicators(request: ReportRequest): Promise<boolean> {
  const invoices = within(
    request,
    getClient().from('invoices').select('id').eq('user_id', request.businessId).neq('type', 'quote'),
    ['paid_at'],
    ['refunded_at'],
    ['created_at'],
  );
  // The pattern also finds "part_refunded", from older backends.
  const refunded = invoices.or('status.like.*refunded,refund_type.not.is.null,refunded_at.not.is.null');
  return (await dataOf(refunded.limit(1), READ_MS)).length > 0;
}

type CrewFigures = Pick<TaxReport, 'crew' | 'crewUnavailable'>;

/** Never throws: the report stands without the crew's pay. */
async function loadCrew(request: ReportRequest, figures: Promise<Figures>): Promise<CrewFigures> {
  const { includeCrew, crewOf = loadCrewEstimate } = request;
  try {
    const crew = includeCrew ? await crewOf(request, figures) : null;
    return { crew, crewUnavailable: false };
  } catch {
    return { crew: null, crewUnavailable: true };
  }
}

async function loadCrewEstimate({
  businessId,
  startKey,
  endKey,
  isCurrent,
}: ReportRequest): Promise<CrewEstimate | null> {
  const reader = hoursReader((query) => readReportPages(query, isCurrent));
  const members = await loadTeamWithRates(businessId);
  return readCrewEstimate(reader, members, businessId, startKey, endKey);
}
