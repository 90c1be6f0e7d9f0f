import { confirmDialog } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { invokeMarkPaid, markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { voidUnpaidInvoice } from '@/jobs/writes/voidInvoices';
import { pulseSuccess, pulseWarning } from '@/platform/haptics';
import { whileTakenOut } from './rows';
import type { Closure, ClosureJob, OverdueInvoice } from './types';

/** For money that came by other means than the card processor. */
export async function markJobPaid(closure: Closure, job: ClosureJob): Promise<void> {
  const { setNotice, uninvoicedJobs, setUninvoicedJobs, onRefresh } = closure;
  const { id, invoice_id } = job;
  // If the write fails, `whileTakenOut` adds the job to the list. A job that wasn't in the list to invoice, such as an
  // invoiced one, must not get into it.
  const changeList = uninvoicedJobs.some((row) => row.id === id) ? setUninvoicedJobs : () => {};
  setNotice(null);
  logger.logEvent('closure_job_marked_paid', { jobId: id, invoiced: !!invoice_id });
  pulseSuccess();

  async function write() {
    if (invoice_id) return markInvoice(closure, invoice_id);
    const { error } = await markJobPaidNoInvoice(id);
    if (error) throw error;
  }
  if (await whileTakenOut(closure, changeList, job, write, 'dayClosure.markPaidFailed')) onRefresh?.();
}

async function markInvoice({ setNotice }: Closure, id: string): Promise<void> {
  const result = await invokeMarkPaid(id);
  if (!result.ok) throw new Error(result.msg);
  if (result.warning) setNotice(result.warning);
}

const numberOf = ({ invoice_number }: OverdueInvoice) => ({ number: invoice_number ?? '' });

export async function markInvoicePaid(closure: Closure, invoice: OverdueInvoice): Promise<void> {
  closure.setNotice(null);
  const isSure = await confirmDialog({
    title: t('invoices.sheet.markPaid'),
    message: t('dayClosure.markPaidBody', numberOf(invoice)),
    confirmText: t('common.confirm'),
  });
  if (!isSure) return;
  pulseSuccess();
  const write = () => markInvoice(closure, invoice.id);
  await whileTakenOut(closure, closure.setOverdueInvoices, invoice, write, 'dayClosure.markPaidFailed');
}

export async function voidInvoice(closure: Closure, invoice: OverdueInvoice): Promise<void> {
  closure.setNotice(null);
  const title = t('invoices.sheet.voidInvoice');
  const isSure = await confirmDialog({
    title,
    message: t('dayClosure.voidInvoiceBody', numberOf(invoice)),
    confirmText: title,
    destructive: true,
  });
  if (!isSure) return;
  pulseWarning();
  const write = () => voidUnpaidInvoice(invoice.id, getCachedBusinessId());
  await whileTakenOut(closure, closure.setOverdueInvoices, invoice, write, 'dayClosure.voidInvoiceFailed');
}
