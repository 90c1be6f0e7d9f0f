import { getClient } from '@/core/backend/state';
import { confirmDialog } from '@/core/dialogs';
import { DataError, dataOf, withTimeout } from '@/core/net';
import type { CachedJob } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';

const WRITE_MS = 10_000;

/** Cancels what was billed for deleted jobs, unless money has moved. Empty ids are left out. */
export async function voidInvoicesForDeletedJobs(invoiceIds: (string | null | undefined)[]): Promise<void> {
  const ids = [...new Set(invoiceIds.flatMap((id) => id || []))];
  if (ids.length) await voidUnlessMoneyMoved(ids);
}

export function confirmVoidInvoice(): Promise<boolean> {
  const title = t('invoices.sheet.voidInvoice');
  return confirmDialog({
    title,
    message: t('invoices.voidConfirmBody'),
    confirmText: title,
    destructive: true,
  });
}

interface VoidRequest {
  invoiceId: string | null | undefined;
  /** Without it, every job of the invoice is detached. */
  jobId?: string | null;
  businessId?: string | null;
}

/** Cancels an invoice, and its job is to be invoiced again. Each refusal fails with words for the user. */
export async function voidInvoiceAndDetachJob({ invoiceId, jobId, businessId }: VoidRequest): Promise<void> {
  if (!invoiceId) throw new Error(t('invoices.voidMissingReference'));
  const jobs = jobId ? [jobId] : (job: CachedJob) => job.invoice_id === invoiceId;
  await writeJobsOnline(jobs, () => voidAndDetach(invoiceId, jobId, businessId));
}

async function voidAndDetach(invoiceId: string, jobId?: string | null, businessId?: string | null) {
  const voided = await voidUnlessMoneyMoved([invoiceId], businessId);
  if (!voided.length) throw new Error(t('invoices.voidBlockedPaidOrProcessing'));

  const detach = jobsUpdate({ payment_status: 'unpaid', invoice_id: null })
    // A job that got another invoice meanwhile keeps it, or its work would be billed twice.
    .eq('invoice_id', invoiceId)
    .match({ ...(jobId && { id: jobId }), ...(businessId && { user_id: businessId }) })
    // Unlike `MONEY_COMMITTED_STATES`, this lets go of a job whose refund is pending.
    .notIn('payment_status', ['paid', 'prepaid', 'processing', 'refunded', 'disputed']);
  const detached = await dataOf(detach.select('id'), WRITE_MS);
  if (jobId && !detached.length) throw new Error(t('invoices.voidedButJobStateChanged'));
}

/** Returns the invoices that are void now. Their jobs are left as they are. */
export async function voidUnlessMoneyMoved(ids: string[], businessId?: string | null) {
  const call = getClient()
    .from('invoices')
    .update({ status: 'void' })
    .in('id', ids)
    .match(businessId ? { user_id: businessId } : {})
    .notIn('status', ['paid', 'processing', 'refunded', 'disputed']);
  const answer = await withTimeout(call.select('id'), WRITE_MS, 'invoice void timed out');
  if (answer.error) throw new DataError(answer);
  return answer.data;
}
