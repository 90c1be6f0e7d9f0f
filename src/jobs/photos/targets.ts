import { isOneOf, type PaymentStatus, RECEIVED_STATES } from '@/core/states';
import { INVOICE_PHOTO_LIMIT, type PhotoTarget } from './types';

// Lists show jobs, invoices and instalments in rows of one shape. These functions tell whose photos belong to a row.

export interface JobOrInvoiceRow {
  /** A job's id, or a made-up one for an invoice without a job. */
  id?: unknown;
  /** If set, the row stands for an invoice. */
  _invoiceId?: unknown;
  _isStandaloneInvoice?: boolean;
  _isSeasonalInvoice?: boolean;
  /** The invoice on which a job is billed. */
  invoice_id?: unknown;
  payment_status?: PaymentStatus | null;
}

type MaybeRow = JobOrInvoiceRow | null | undefined;

const ROW_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const MADE_UP_ID = /^(standalone|seasonal)-inv-/;

const rowId = (value: unknown): string | null =>
  typeof value === 'string' && ROW_ID.test(value) ? value : null;

const isMadeUp = (row: JobOrInvoiceRow) =>
  row._isStandaloneInvoice === true || row._isSeasonalInvoice === true;

/** Null for a row that can't carry photos. */
export function invoicePhotoTarget(row: MaybeRow): PhotoTarget | null {
  if (!row) return null;
  if (row._invoiceId !== undefined && row._invoiceId !== null) {
    const invoiceId = rowId(row._invoiceId);
    return invoiceId ? { invoiceId } : null;
  }
  const jobId = invoicePhotoJobId(row);
  return jobId ? { jobId } : null;
}

function invoicePhotoJobId(row: MaybeRow): string | null {
  if (!row || isMadeUp(row) || row._invoiceId) return null;
  const { id } = row;
  return typeof id === 'string' && id && !MADE_UP_ID.test(id) ? id : null;
}

/** The invoice whose photo limit applies to the row. */
export const invoicePhotoCapInvoiceId = (row: MaybeRow): string | null =>
  rowId(row?._invoiceId) ?? rowId(row?.invoice_id);

const ISSUED = [...RECEIVED_STATES, 'invoiced', 'processing', 'failed'] as const;

/** "invoice" once the client has the job's invoice: new photos then show on it at once. */
export const jobPhotosContext = (job: MaybeRow): 'invoice' | 'job' =>
  job?.invoice_id && isOneOf(ISSUED, job.payment_status) ? 'invoice' : 'job';

export const invoicePhotosAtLimit = (sharedCount: number): boolean => sharedCount >= INVOICE_PHOTO_LIMIT;

export const photoTargetKey = (target: PhotoTarget): string =>
  target.jobId ? `job:${target.jobId}` : `invoice:${target.invoiceId}`;
