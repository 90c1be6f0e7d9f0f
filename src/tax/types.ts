import type { Row } from '@/core/database';
import type { Embedded } from '@/core/embedded';
import type { PaymentStatus } from '@/core/states';
import type { Expense } from '@/expenses/types';
import type { TaxConfig } from '@/i18n/tax';
import type {
  CrewEstimate,
  CrewMemberPay,
  PayNotInExpenses,
} from '../../supabase/functions/_shared/hours/crewPay';

/** What a report reads of the business. */
export interface ReportProfile {
  /** Null if the business has no name. */
  businessName: string | null;
  /** Registered for the country's tax on sales. */
  isRegistered: boolean;
  country?: string;
  /** In percent. */
  customTaxRate: number | null;
  /** The time zone of the report's days. */
  tzid: string;
  cfg: TaxConfig;
}

/** "live" is for a backend that doesn't record refunds yet: refunded payments are left out. */
export type ReportMode = 'ledger' | 'live';

type InvoiceAmounts = Pick<
  Row<'invoices'>,
  'total_amount' | 'gst_amount' | 'secondary_tax_amount' | 'secondary_tax_label' | 'stripe_fee'
>;

/** A row of the income list: a job, an invoice that no job row includes, or a refund. Refunds are below 0. */
export interface IncomeRow {
  id: string;
  price: number | null;
  service_type: string | null;
  completed_at: string | null;
  paid_at: string | null;
  payment_status: PaymentStatus;
  stripe_payment_intent_id: string | null;
  client: Embedded<Pick<Row<'clients'>, 'id' | 'name' | 'pass_fees'>>;
  /** Only the invoice of a job has an `id`. */
  invoice: Embedded<Partial<InvoiceAmounts> & { id?: string }>;
  /** Only jobs have this field and the next. */
  invoice_id?: string | null;
  pass_fees_to_client?: boolean | null;
}

/** An invoice that no job row includes. */
export type IncomeInvoice = InvoiceAmounts &
  Pick<Row<'invoices'>, 'id' | 'created_at' | 'paid_at' | 'items' | 'seasonal_plan_id'> &
  Pick<IncomeRow, 'client'>;

export interface RefundRow {
  invoiceId: string;
  amount: number;
  /** The country's tax in `amount`. */
  gst: number;
  provincialTax?: number;
  refundedAt: string;
  /** What the card processor gave back of its fee. */
  feeReversal?: number;
  status?: Row<'invoice_refunds'>['status'];
}

/** A Canadian province's own tax, such as "PST". It is paid to the province, apart from the GST/HST. */
export interface ProvincialTax {
  name: string;
  amount: number;
}

export interface IncomeStats {
  /** Received with tax, less refunds. */
  gross: number;
  /** The country's tax in `gross`. */
  gst: number;
  provincialTax: ProvincialTax | null;
  /** Without tax. */
  net: number;
  /** Jobs and invoices, without refunds. */
  count: number;
  totalFees: number;
  /** After fees, and in the US also after sales tax. */
  netReceived: number;
  refundGross: number;
  /** All tax in `refundGross`. */
  refundGst: number;
  refundCount: number;
}

export interface IncomeSummary {
  jobRows: IncomeRow[];
  /** Invoices that no job row includes, then refunds. */
  virtualRows: IncomeRow[];
  stats: IncomeStats;
}

/** What a report reads of an expense. */
export type ReportExpense = Pick<
  Expense,
  | 'id'
  | 'description'
  | 'vendor'
  | 'category'
  | 'amount'
  | 'gst_included'
  | 'gst_code'
  | 'gst_amount'
  | 'is_capital'
  | 'date_incurred'
  | 'receipt_url'
  | 'needs_review'
>;

export interface ExpenseStats {
  totalExGst: number;
  /** The tax that the business can claim. */
  gstPaid: number;
  count: number;
  /** Saved without an amount, so they count as 0. */
  missingAmount: number;
}

export interface TaxReport {
  /** Also true if the business has given up its registration since, but charged tax in the period. */
  isRegistered: boolean;
  income: IncomeSummary;
  /** Without expenses that wait for review. */
  expenses: ReportExpense[];
  expenseStats: ExpenseStats;
  /** Null if there is no estimate. */
  crew: CrewEstimate | PayNotInExpenses | null;
  /** True if loading `crew` failed. */
  crewUnavailable: boolean;
  /** The backend doesn't record refunds yet, so some may be missing. */
  ledgerUnavailable: boolean;
  /** Only checked if `ledgerUnavailable`. */
  periodHasRefunds: boolean;
}

export interface PnlExpenseLine {
  /** The category, as `normaliseCategory` writes it. Null for expenses without one. */
  key: string | null;
  /** The category as the line's first expense has it. */
  raw: string | null;
  amount: number;
  count: number;
}

export interface PnlCrew {
  source: 'mixed' | 'actual' | 'estimate' | 'none';
  /** The part that counts as a cost. */
  amount: number;
  /** Pay that was entered as expenses. */
  actual: number;
  /** Estimated pay that isn't entered as expenses. */
  estimate: number;
  /** There is an estimate, but the user leaves it out of `amount`. */
  excluded: boolean;
  /** The members whose pay makes up `estimate`. Empty for accountants. */
  members: CrewMemberPay[];
  missingRateNames: string[];
  unavailable: boolean;
}

/** Income is without tax, except in `grossReceived`. Costs include tax that can't be claimed. */
export interface ProfitAndLoss {
  /** Before refunds. */
  income: number;
  refunds: number;
  grossReceived: number;
  taxCollected: number;
  provincialTax: ProvincialTax | null;
  cardFees: number;
  /** Whether there is a line for each category. */
  grouped: boolean;
  expenseLines: PnlExpenseLine[];
  expensesTotal: number;
  /** Without pay of the crew. */
  expenseCount: number;
  expensesMissingAmount: number;
  crew: PnlCrew;
  /** False while a part of the crew's pay isn't known. */
  complete: boolean;
  netProfit: number;
}
