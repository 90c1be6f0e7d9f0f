import type { Row } from '@/core/database';
import type { PaymentStatus } from '@/core/states';
import type { BilledBefore } from '@/invoicing/sheetEntries';
import type { JobRow } from '@/jobs/job';

/** "unpaid" is what is still to invoice, "invoiced" what is owed. */
export type StatusFilter = 'all' | 'unpaid' | 'invoiced' | 'paid';

export type ByState<Figure = number> = Record<'toInvoice' | 'owed' | 'paid', Figure>;

/**
 * A job with its client and invoice, or an invoice without a job in the same shape. Rows from the phone's copy, shown
 * while the backend can't be reached, have `billed` in place of `invoice`, and little of their client.
 */
export type InvoiceHistoryRow = Omit<JobRow, 'clients'> & {
  payment_status: PaymentStatus;
  client?: (Pick<Row<'clients'>, 'id' | 'name'> & Partial<Row<'clients'>>) | null;
  /** For an invoice without a job: the client's name on it. */
  clientName?: string | null;
  /** For an invoice without a job: where the work is, unless it is at the client's own address. */
  work_at?: string | null;
  invoice?: Row<'invoices'> | null;
  billed?: BilledBefore | null;
  /** The client has AutoPay, and it isn't paused. */
  hasActiveMandate?: boolean;
  /** For a job: the client has visits left that are paid ahead. */
  has_prepaid?: boolean;
  /** The day of the visit, or of the invoice's issue. */
  _historyDate?: string;
  /** Orders the rows of one day. */
  _historyKey?: string;
  /** Set on an invoice without a job. Such a row has no `invoice_id`, and its `id` is no job's. */
  _invoiceId?: string;
  _isStandaloneInvoice?: boolean;
  _isSeasonalInvoice?: boolean;
};

export interface HistoryCursor {
  date: string;
  id: string;
}

export interface InvoiceHistoryPage {
  /** Newest first. */
  rows: InvoiceHistoryRow[];
  /** How many items of each state the search and period find. The status filter doesn't change this. */
  counts: ByState;
  /** The amounts for the same items. `owed` leaves out payments that are on their way. */
  stats: ByState;
  /** The number of rows on all pages. */
  totalCount: number;
  profile: Row<'profiles'> | null;
  /** Null on the last page. */
  nextCursor: HistoryCursor | null;
}

/** Which items a request asks for. Both days are included, and null leaves that end open. */
export interface HistoryScope {
  p_search: string;
  p_status: StatusFilter;
  p_from: string | null;
  p_to: string | null;
}
