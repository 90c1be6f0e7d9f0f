import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { buildPaymentReceipts, type PaymentReceipt, RECEIPT_STATES, type StreamKind } from './receipts';

const ROWS_PER_READ = 50;
const READ_MS = 15_000;
const DESCENDING = { ascending: false };

const INVOICE_COLUMNS =
  'id, client_id, client_name_snapshot, invoice_number, total_amount, paid_at, created_at, status, client:clients(name)';
const JOB_COLUMNS =
  'id, client_id, price, paid_at, completed_at, payment_status, service_type, client:clients(name)';

/** The last row that was read. `time` stays a string: a `Date` would lose its microseconds. */
interface Cursor {
  time: string;
  id: string;
}

/** One kind of receipt, read from the newest to the oldest. */
export interface ReceiptStream {
  kind: StreamKind;
  cursor: Cursor | null;
  /** Read but not yet handed out, newest first. */
  buffer: PaymentReceipt[];
  exhausted: boolean;
}

const after = (column: string, { time, id }: Cursor) =>
  `${column}.lt.${time},and(${column}.eq.${time},id.lt.${id})`;

async function fetchInvoices(
  businessId: string,
  kind: 'invoice_paid' | 'invoice_legacy',
  cursor: Cursor | null,
) {
  const column = kind === 'invoice_paid' ? 'paid_at' : 'created_at';
  let query = getClient()
    .from('invoices')
    .select(INVOICE_COLUMNS)
    .eq('user_id', businessId)
    .neq('type', 'quote')
    .in('status', RECEIPT_STATES[kind])
    .not(column, 'is', null);
  if (kind === 'invoice_legacy') query = query.is('paid_at', null);
  if (cursor) query = query.or(after(column, cursor));
  const rows = await dataOf(
    query.order(column, DESCENDING).order('id', DESCENDING).limit(ROWS_PER_READ),
    READ_MS,
  );
  return {
    receipts: buildPaymentReceipts(rows, []),
    places: rows.map((row) => ({ time: row[column]!, id: row.id })),
  };
}

/**
 * Leaves out jobs on an invoice, as the invoice is a receipt itself. Includes extra work that was meant for an invoice,
 * but paid separately.
 */
async function fetchJobs(businessId: string, kind: 'job_paid' | 'job_legacy', cursor: Cursor | null) {
  const column = kind === 'job_paid' ? 'paid_at' : 'completed_at';
  let query = getClient()
    .from('jobs')
    .select(JOB_COLUMNS)
    .eq('user_id', businessId)
    .is('invoice_id', null)
    .in('payment_status', RECEIPT_STATES[kind])
    .not(column, 'is', null);
  if (kind === 'job_legacy') query = query.is('paid_at', null);
  if (cursor) query = query.or(after(column, cursor));
  const rows = await dataOf(
    query.order(column, DESCENDING).order('id', DESCENDING).limit(ROWS_PER_READ),
    READ_MS,
  );
  return {
    receipts: buildPaymentReceipts([], rows),
    places: rows.map((row) => ({ time: row[column]!, id: row.id })),
  };
}

/** Reads the stream's next rows. Rows that are no receipts are skipped, so its buffer may stay empty. */
export async function refill(businessId: string, { kind, cursor }: ReceiptStream): Promise<ReceiptStream> {
  const { receipts, places } =
    kind === 'invoice_paid' || kind === 'invoice_legacy'
      ? await fetchInvoices(businessId, kind, cursor)
      : await fetchJobs(businessId, kind, cursor);
  return {
    kind,
    cursor: places.at(-1) ?? cursor,
    buffer: receipts,
    exhausted: places.length < ROWS_PER_READ,
  };
}

export const fetchPaidJob = (businessId: string, jobId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .select('id, service_type, payment_status, invoice_id, bill_to_invoice_id')
      .eq('user_id', businessId)
      .eq('id', jobId)
      .single(),
    READ_MS,
  );
