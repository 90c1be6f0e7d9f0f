import { getClient } from '@/core/backend/state';
import { confirmDialog } from '@/core/dialogs';
import { DataError, withTimeout } from '@/core/net';
import { PAID_INVOICE_STATUSES } from '@/core/states';
import { t } from '@/i18n/messages';
import { writeJobsOnline } from './writeOnline';

const WRITE_MS = 10_000;

/** `hasJob` is false for an invoice alone, whose work can't be invoiced again. */
export function confirmVoidInvoice(hasJob = true): Promise<boolean> {
  const title = t('invoices.sheet.voidInvoice');
  return confirmDialog({
    title,
    message: hasJob ? t('invoices.voidConfirmBody') : undefined,
    confirmText: title,
    destructive: true,
  });
}

/** Cancels an invoice. Its jobs are then to be invoiced again. A refusal is thrown with a message for the user. */
export async function voidUnpaidInvoice(
  id: string | null | undefined,
  businessId?: string | null,
): Promise<void> {
  if (!id) throw new Error(t('invoices.voidMissingReference'));
  const voided = await writeJobsOnline(
    (job) => job.invoice_id === id,
    () => voidUnlessMoneyMoved([id], businessId),
  );
  if (!voided.length) throw new Error(t('invoices.voidBlockedPaidOrProcessing'));
}

/** Returns the invoices that are void now. */
export async function voidUnlessMoneyMoved(ids: string[], businessId?: string | null) {
  const call = getClient()
    .from('invoices')
    .update({ status: 'void' })
    .in('id', ids)
    .match(businessId ? { user_id: businessId } : {})
    .notIn('status', [...PAID_INVOICE_STATUSES, 'processing']);
  const answer = await withTimeout(call.select('id'), WRITE_MS, 'invoice void timed out');
  if (answer.error) throw new DataError(answer);
  return answer.data;
}
