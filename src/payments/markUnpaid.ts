import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { updateJobsOnline, writeJobsOnline } from '@/jobs/writes/writeOnline';
import { checkPaidRevert, reopenedInvoiceStatus, type RevertCheck, revertPaidInvoice } from './paidReverts';

const CALL_MS = 8000;

/** The job as it is now: another phone may have invoiced it, or sent its invoice, since it was loaded. */
const fetchPayment = (jobId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .select('invoice_id, payment_status, invoice:invoices!jobs_invoice_id_fkey(last_sent_at, sent_via)')
      .eq('id', jobId)
      .single(),
    CALL_MS,
  );

/** The database reopens the invoice's jobs too. The phone's copy of this job may not have the invoice yet. */
export const reopenInvoice = (jobId: string, invoiceId: string, status: 'sent' | 'draft') =>
  writeJobsOnline(
    (job) => job.id === jobId || job.invoice_id === invoiceId,
    () => revertPaidInvoice(invoiceId, status),
    (answer) => answer !== 'noop',
  );

/**
 * Undoes a payment that was recorded by hand. Returns "ok", or why it was refused. Can be repeated after a failure:
 * the database reopens an invoice and its jobs together.
 */
export async function markJobUnpaid(businessId: string, jobId: string): Promise<RevertCheck> {
  const job = await fetchPayment(jobId);
  if (job.payment_status === 'processing') return 'processing';
  const invoiceId = job.invoice_id;
  const check = await checkPaidRevert({ invoiceId, jobId });
  if (check !== 'ok') return check;

  if (invoiceId) {
    await reopenInvoice(jobId, invoiceId, reopenedInvoiceStatus(job.invoice));
    return 'ok';
  }
  await updateJobsOnline(
    [jobId],
    { payment_status: 'unpaid', paid_at: null },
    (update) => update.eq('user_id', businessId).notIn('payment_status', ['prepaid', 'processing']),
    CALL_MS,
  );
  return 'ok';
}
