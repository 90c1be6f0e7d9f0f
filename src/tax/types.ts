import type { Row } from '@/core/database';
import type { Embedded } from '@/core/embedded';
import type { PaymentStatus } from '@/core/states';
import type { Expense } from '@/expenses/types';
import type { TaxConfig } from '@/i18n/tax';
import type { CrewEstimate, CrewMemberPay, OpenPay } from '../../supabase/functions/_shared/hours/crewPay';

/** What a report reads of the business. */
export interface ReportProfile {
  /** Null for one without a name of its own. */
  businessName: string | null;
  /** For the country's tax on sales. */
  isRegistered: boolean;
  country?: string;
  /** In percent. */
  customTaxRate: number | null;
  /** The zone whose days the report counts. */
  tzid: string;
  cfg: TaxConfig;
}

/** "live" is for a region whose backend doesn't record refunds yet: it then counts only what is paid now. */
export type ReportMode = 'ledger' | 'live';

type InvoiceAmounts = Pick<
  Row<'invoices'>,
  'total_amount' | 'gst_amount' | 'secondary_tax_amount' | 'secondary_tax_label' | 'stripe_fee'
>;

/**
 * A line of the income list: a job, an invoice that isn't counted through a job, or a refund, whose amounts are below
 * 0.
 */
export interface IncomeRow {
  id: string;
  price: number | null;
  service_type: string | null;
  completed_at: string | null;
  paid_at: string | null;
  payment_status: PaymentStatus;
  stripe_payment_intent_id: string | null;
  client: Embedded<Pick<Row<'clients'>, 'id' | 'name' | 'pass_fees'>>;
  /** Its id is missing where the line is the invoice itself, or its refund. */
  invoice: Embedded<Partial<InvoiceAmounts> & { id?: string }>;
  /** This and the next field are those of a job alone. */
  invoice_id?: string | null;
  pass_fees_to_client?: boolean | null;
}

/** An invoice that isn't counted through a job. */
export type IncomeInvoice = InvoiceAmounts &
  Pick<Row<'invoices'>, 'id' | 'created_at' | 'paid_at' | 'items' | 'seasonal_plan_id'> &
  Pick<IncomeRow, 'client'>;

export interface RefundRow {
  invoiceId: string;
  amount: number;
  /** The tax in it. */
  gst: number;
  provincialTax?: number;
  refundedAt: string;
  /** What the card processor gave back of its fee. */
  feeReversal?: number;
  status?: Row<'invoice_refunds'>['status'];
}

/** What Canada's provinces take on top, such as "PST". It is paid to them, apart from the GST/HST. */
export interface ProvincialTax {
  name: string;
  amount: number;
}

export interface IncomeStats {
  /** Received with tax, less refunds. */
  gross: number;
  /** The country's tax in it. */
  gst: number;
  /** Null without any. */
  provincialTax: ProvincialTax | null;
  /** Without tax. */
  net: number;
  /** Jobs and invoices, without refunds. */
  count: number;
  totalFees: number;
  /** After fees, and after a tax that the business can't reclaim. */
  netReceived: number;
  refundGross: number;
  /** All tax in it. */
  refundGst: number;
  refundCount: number;
}

export interface IncomeSummary {
  jobRows: IncomeRow[];
  /** Invoices that aren't counted through a job, then refunds. */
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
  /** The tax in them that the business can claim. */
  gstPaid: number;
  count: number;
  /** Saved without an amount, so they count as 0. */
  missingAmount: number;
}

export interface TaxReport {
  /** True also if the business has given up its registration since, but the period's invoices have tax on them. */
  isRegistered: boolean;
  income: IncomeSummary;
  /** Without those that wait for review. */
  expenses: ReportExpense[];
  expenseStats: ExpenseStats;
  /** Null when it wasn't asked for, when there is no crew, and when it couldn't be loaded. */
  crew: CrewEstimate | OpenPay | null;
  /** It was asked for, and couldn't be loaded. */
  crewUnavailable: boolean;
  /** The backend doesn't record refunds yet, so some may be missing. */
  ledgerUnavailable: boolean;
  /** Only found out when refunds may be missing. */
  periodHasRefunds: boolean;
}

export interface PnlExpenseLine {
  /** The category, written alike however it was typed. Null for expenses without one. */
  key: string | null;
  /** The category as the line's first expense has it. */
  raw: string | null;
  amount: number;
  count: number;
}

export interface PnlCrew {
  source: 'mixed' | 'actual' | 'estimate' | 'none';
  /** What counts as cost. */
  amount: number;
  /** Entered as expenses. */
  actual: number;
  /** For the months that no such expense covers. */
  estimate: number;
  /** There is an estimate, and the user doesn't count it. */
  excluded: boolean;
  /** Their pay in those months alone. */
  members: CrewMemberPay[];
  missingRateNames: string[];
  unavailable: boolean;
}

/** All amounts are without tax, but for `grossReceived`. */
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
