import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import type { Row } from '@/core/database';
import {
  type InvoiceStatus,
  PAID_INVOICE_STATUSES,
  type PaymentStatus,
  RECEIVED_STATES,
} from '@/core/states';

type RefundState = 'pending' | 'refunded' | 'disputed';

/** A payment that the business received: for an invoice, or for a job that had none. */
export interface PaymentReceipt {
  key: string;
  invoiceId: string | null;
  jobId: string | null;
  clientId: string | null;
  clientName: string | null;
  invoiceNumber: Row<'invoices'>['invoice_number'];
  amount: number;
  receivedAt: string;
  description: string | null;
  /** Null also after a partial refund. */
  refundState: RefundState | null;
}

interface Paid {
  id: string;
  client_id: string | null;
  client?: { name: string | null } | null;
  paid_at: string | null;
}

export type InvoiceReceiptRow = Paid &
  Pick<Row<'invoices'>, 'client_name_snapshot' | 'invoice_number' | 'status' | 'total_amount' | 'created_at'>;

export type JobReceiptRow = Paid &
  Pick<Row<'jobs'>, 'price' | 'completed_at' | 'payment_status' | 'service_type'>;

/**
 * The states in which a row is a receipt. Legacy rows have no `paid_at`, as they were paid before the app recorded it.
 * An invoice that is "processing" and has no `paid_at` isn't a receipt: its payment hasn't arrived yet.
 */
export const RECEIPT_STATES = {
  invoice_paid: [...PAID_INVOICE_STATUSES, 'processing'],
  invoice_legacy: PAID_INVOICE_STATUSES,
  job_paid: RECEIVED_STATES,
  job_legacy: ['paid', 'disputed'],
} as const;

export type StreamKind = keyof typeof RECEIPT_STATES;

const REFUND_STATES: Partial<Record<InvoiceStatus | PaymentStatus, RefundState>> = {
  processing: 'pending',
  refund_pending: 'pending',
  refunded: 'refunded',
  disputed: 'disputed',
};

const counts = (kind: StreamKind, state: string): boolean =>
  RECEIPT_STATES[kind].some((known) => known === state);

const isTime = (time: string | null): time is string => time !== null && !Number.isNaN(Date.parse(time));

function fromInvoice(row: InvoiceReceiptRow): PaymentReceipt | null {
  const receivedAt = row.paid_at ?? row.created_at;
  if (!counts(row.paid_at ? 'invoice_paid' : 'invoice_legacy', row.status)) return null;
  if (!isTime(receivedAt) || row.total_amount === null) return null;
  return {
    key: `invoice:${row.id}`,
    invoiceId: row.id,
    jobId: null,
    clientId: row.client_id,
    clientName: row.client?.name || row.client_name_snapshot,
    invoiceNumber: row.invoice_number,
    amount: row.total_amount,
    receivedAt,
    description: null,
    refundState: REFUND_STATES[row.status] ?? null,
  };
}

function fromJob(row: JobReceiptRow): PaymentReceipt | null {
  const receivedAt = row.paid_at ?? row.completed_at;
  if (!counts(row.paid_at ? 'job_paid' : 'job_legacy', row.payment_status)) return null;
  if (!isTime(receivedAt)) return null;
  return {
    key: `job:${row.id}`,
    invoiceId: null,
    jobId: row.id,
    clientId: row.client_id,
    clientName: row.client?.name || null,
    invoiceNumber: null,
    amount: row.price,
    receivedAt,
    description: row.service_type,
    refundState: REFUND_STATES[row.payment_status] ?? null,
  };
}

export const newestFirst = (a: PaymentReceipt, b: PaymentReceipt): number =>
  Date.parse(b.receivedAt) - Date.parse(a.receivedAt) || compareTexts(b.key, a.key);

export const buildPaymentReceipts = (
  invoices: InvoiceReceiptRow[],
  jobs: JobReceiptRow[],
): PaymentReceipt[] =>
  [...invoices.map(fromInvoice), ...jobs.map(fromJob)]
    .filter((receipt) => receipt !== null)
    .sort(newestFirst);

/** The day of `time` in the time zone `zone`, or null if `time` is invalid. A plain date stays the same. */
export function receiptDayKey(time: string, zone: string): string | null {
  if (isIsoDay(time)) return time;
  try {
    return Temporal.Instant.from(time).toZonedDateTimeISO(zone).toPlainDate().toString();
  } catch {
    return null;
  }
}
