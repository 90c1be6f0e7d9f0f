import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { amountText } from '@/core/money';
import { t, type TextKey } from '@/i18n/messages';
import { pulseSelection } from '@/platform/haptics';
import { billedAmount } from '@/invoicing/sheetEntries';
import { invokeMarkPaid, markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { reopenInvoice } from '../../markUnpaid';
import { checkPaidRevert, reopenedInvoiceStatus } from '../../paidReverts';
import type { InvoiceHistoryRow } from '../history/types';
import { invoiceIdOf } from '../rows';
import { clientNameOf, type RowList, showRow, showTitledAlert } from './list';
import { moveOpenInvoice, setJobPaymentStatus } from '@/invoicing/resend/statusData';

/** The states that a member can give a row by hand. */
export type HandStatus = 'unpaid' | 'invoiced' | 'paid' | 'no_invoice';
type OpenStatus = Exclude<HandStatus, 'paid'>;

/** The alert after a change failed. */
type Refusal = [title: TextKey, message: string];

const syncError = (failure: unknown, fallbackKey: TextKey): Refusal => [
  'invoices.syncError',
  humanizeDbError(failure, t(fallbackKey)),
];

const alreadyLocked = (): Refusal => ['invoices.alreadyLocked', t('invoices.alreadyLockedBody')];

/** Shows its own errors, and never throws. */
export async function updateJobStatus(
  list: RowList,
  row: InvoiceHistoryRow,
  target: HandStatus,
): Promise<void> {
  breadcrumb('action', 'job_status_change', { jobId: row.id, target });
  pulseSelection();
  if (target === 'paid' || (await mayReopen(list, row, target)))
    await changeStatusWithoutAsking(list, row, target);
}

/** Shows the new status at once, writes it, and reloads. Also reloads after a failure: the write may have worked. */
export async function changeStatusWithoutAsking(
  list: RowList,
  row: InvoiceHistoryRow,
  target: HandStatus,
): Promise<void> {
  showRow(list, { ...row, payment_status: target });
  const refusal = await (target === 'paid' ? markPaid(row) : reopen(row, target));
  if (refusal) {
    // Without signal the reload fails too, and would leave the row looking changed.
    showRow(list, row);
    void showTitledAlert(...refusal);
  }
  await list.fetchHistory();
}

async function mayReopen(list: RowList, row: InvoiceHistoryRow, target: OpenStatus): Promise<boolean> {
  const check = await checkPaidRevert({ invoiceId: invoiceIdOf(row), jobId: row._invoiceId ? null : row.id });
  if (check === 'stripe_paid' || check === 'processing') {
    breadcrumb('action', 'job_status_change_blocked', { jobId: row.id, reason: check });
    if (check === 'stripe_paid') void showTitledAlert('client.stripePaidTitle', t('client.stripePaidBody'));
    else void showTitledAlert('client.paymentSettlingTitle', t('client.paymentSettlingBody'));
    await list.fetchHistory();
    return false;
  }
  if (row.payment_status !== 'paid') return true;
  if (check === 'unknown') {
    await showTitledAlert('client.revertCheckFailedTitle', t('client.revertCheckFailedBody'));
    return false;
  }
  const bucket = t(target === 'invoiced' ? 'invoices.owed' : 'invoices.toInvoice');
  return confirmDialog({
    title: t('invoices.undoPaymentTitle'),
    message: t('invoices.undoPaymentBody', {
      name: clientNameOf(row),
      amount: amountText(billedAmount(row)),
      bucket,
    }),
    confirmText: t('invoices.undoPaymentConfirm'),
    destructive: true,
  });
}

async function markPaid(row: InvoiceHistoryRow): Promise<Refusal | null> {
  const invoiceId = invoiceIdOf(row);
  if (!invoiceId) {
    const { error } = await markJobPaidNoInvoice(row.id);
    return error && syncError(error, 'invoices.couldNotUpdateStatus');
  }
  const result = await invokeMarkPaid(invoiceId);
  if (!result.ok) return ['invoices.couldntMarkPaid', result.msg];
  if (result.warning) void showTitledAlert('invoices.markedPaidCheckTitle', result.warning);
  return null;
}

async function reopen(row: InvoiceHistoryRow, target: OpenStatus): Promise<Refusal | null> {
  const invoiceId = invoiceIdOf(row);
  const invoiceStatus = target === 'invoiced' ? 'sent' : reopenedInvoiceStatus(row.invoice);
  const isShownPaid = row.payment_status === 'paid';

  // Also reopens the invoice of a visit that is shown as unpaid: another phone may have marked the invoice as paid.
  if (invoiceId && (isShownPaid || !row._invoiceId)) {
    try {
      const outcome = await reopenInvoice(row.id, invoiceId, invoiceStatus);
      if (outcome === 'noop' && isShownPaid) return alreadyLocked();
      if (outcome !== 'noop' || row._invoiceId) return null;
    } catch (failure) {
      return syncError(failure, 'invoices.couldNotSyncInvoiceStatus');
    }
  }
  if (invoiceId) {
    const isMoved = await moveOpenInvoice(invoiceId, invoiceStatus).catch(() => null);
    if (isMoved === null) return ['invoices.syncError', t('invoices.couldNotUpdateInvoiceStatus')];
    // A visit can be marked as owed ("invoiced") even if its invoice is void.
    if (!isMoved && (row._invoiceId || target === 'unpaid')) return alreadyLocked();
    if (row._invoiceId) return null;
  }
  return setJobPaymentStatus(row.id, target).then(
    () => null,
    (failure: unknown) => syncError(failure, 'invoices.couldNotUpdateStatus'),
  );
}
