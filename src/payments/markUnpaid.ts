import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { updateJobsOnline, writeJobsOnline } from '@/jobs/writes/writeOnline';
import {
  checkPaidRevert,
  reopenedInvoiceStatus,
  reopenedJobStatus,
  type RevertCheck,
  revertPaidInvoice,
} from './paidReverts';

const CALL_MS = 8000;

/** The job as it is now: another phone may have invoiced it, or sent its invoice, since it was loaded. */
const readPayment = (jobId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .select('invoice_id, payment_status, invoice:invoices!jobs_invoice_id_fkey(last_sent_at, sent_via)')
      .eq('id', jobId)
      .single(),
    CALL_MS,
  );

/** Calls `revertPaidInvoice` as a write of the invoice's jobs, as the database reopens these too. */
export const reopenInvoice = (invoiceId: string, status: 'sent' | 'draft') =>
  writeJobsOnline(
    (cached) => cached.invoice_id === invoiceId,
    () => revertPaidInvoice(invoiceId, status),
    (answer) => answer !== 'noop',
  );

/**
 * Takes back a payment that was recorded by hand. Every answer but "ok" is a reason why nothing was written.
 * After a failure it can be repeated: the database reopens an invoice's jobs together with it.
 */
export async function markJobUnpaid(businessId: string, jobId: string): Promise<RevertCheck> {
  const job = await readPayment(jobId);
  if (job.payment_status === 'processing') return 'processing';
  const invoiceId = job.invoice_id;
  const check = await checkPaidRevert({ invoiceId, jobId });
  if (check !== 'ok') return check;

  if (invoiceId) {
    const outcome = await reopenInvoice(invoiceId, reopenedInvoiceStatus(job.invoice));
    if (outcome !== 'reverted') return 'ok';
  }
  await updateJobsOnline(
    [jobId],
    { payment_status: reopenedJobStatus(job), paid_at: null },
    (update) => update.eq('user_id', businessId).notIn('payment_status', ['prepaid', 'processing']),
    CALL_MS,
  );
  return 'ok';
}
