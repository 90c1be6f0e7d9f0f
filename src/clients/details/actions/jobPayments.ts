import { humanizeDbError } from '@/core/dbErrors';
import { alertDialog, toast, toastError } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { isOneOf, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { type ChargeResult, requestCharge } from '@/invoicing/charging/chargeCall';
import { takePayment } from '@/payments/processor/takePayment';
import { confirmCharge } from '@/invoicing/charging/confirmCharge';
import { invokeMarkPaid, markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { markJobUnpaid } from '@/payments/markUnpaid';
import { revertRefusalText } from '@/payments/paidReverts';
import { confirmVoidInvoice, voidUnpaidInvoice } from '@/jobs/writes/voidInvoices';
import { pulseWarning } from '@/platform/haptics';
import type { ClientJob } from '../data/types';

// Payments are never queued: each action waits for the backend, and shows its own error.

type Job = Pick<ClientJob, 'id' | 'invoice_id' | 'payment_status'>;

interface Page {
  businessId: string;
  refetch: () => Promise<void>;
  showBanner: (text: string) => void;
}

/**
 * Sends the job's changes that wait on the phone. The payment gives the job a new version, and most changes to an older
 * one are dropped.
 */
async function hasTapsSent({ id }: Pick<Job, 'id'>): Promise<boolean> {
  if (await sendWaitingTaps([id])) return true;
  toastError(t('common.connectionRetry'));
  return false;
}

export async function markPaid({ refetch }: Page, job: Pick<Job, 'id' | 'invoice_id'>): Promise<void> {
  breadcrumb('action', 'client_mark_paid', { jobId: job.id, invoiceId: job.invoice_id });
  if (!(await hasTapsSent(job))) return;
  if (job.invoice_id) {
    const result = await invokeMarkPaid(job.invoice_id);
    if (!result.ok) toastError(humanizeDbError(result.msg, t('client.markPaidFailed')));
    else if (result.warning) {
      void alertDialog({ title: t('invoices.markedPaidWarningTitle'), message: result.warning });
    }
  } else {
    const { error } = await markJobPaidNoInvoice(job.id);
    if (error) toastError(humanizeDbError(error, t('client.markPaidFailed')));
  }
  // Also after a failure: the payment may be saved, although its answer was lost.
  await refetch();
}

export async function markUnpaid({ businessId, refetch, showBanner }: Page, job: Job): Promise<void> {
  if (!(await hasTapsSent(job))) return;
  try {
    const check = await markJobUnpaid(businessId, job.id);
    if (check === 'stripe_paid')
      breadcrumb('action', 'mark_unpaid_blocked', { jobId: job.id, reason: check });
    if (check !== 'ok') showBanner(revertRefusalText(check));
    if (check !== 'unknown') await refetch();
  } catch (failure) {
    toastError(humanizeDbError(failure, t('client.markUnpaidFailed')));
  }
}

export async function voidInvoice({ businessId, refetch }: Page, job: Job): Promise<void> {
  breadcrumb('action', 'void_invoice', { jobId: job.id });
  if (isOneOf(SETTLED_OR_SETTLING_STATES, job.payment_status))
    return toastError(t('invoices.cannotVoidBody'));
  if (!job.invoice_id) return toastError(t('invoices.noInvoiceToVoid'));
  if (!(await confirmVoidInvoice())) return;
  pulseWarning();
  if (!(await hasTapsSent(job))) return;
  try {
    await voidUnpaidInvoice(job.invoice_id, businessId);
    await refetch();
  } catch (failure) {
    toastError(humanizeDbError(failure, t('invoices.voidFailedFallback')));
  }
}

export async function chargeNow({ refetch }: Page, job: Job): Promise<void> {
  if (!job.invoice_id) return toastError(t('invoices.takePaymentNoInvoice'));
  if (!(await hasTapsSent(job)) || !(await confirmCharge())) return;
  toast(t('invoices.chargingNow'));
  tellOfCharge(await requestCharge(job.id, job.invoice_id));
  await refetch();
}

function tellOfCharge(result: ChargeResult): void {
  switch (result.outcome) {
    case 'succeeded':
      return toast(t('client.chargeSuccess'));
    case 'processing':
      return toast(t('client.chargeProcessing'));
    case 'already_paid':
      return toast(t('invoices.alreadyPaid'));
    case 'refused':
      return toastError(humanizeDbError(result.text, t('client.chargeFailedUnknown')));
    case 'failed':
      return toastError(humanizeDbError(result.failure, t('client.chargeFailedGeneric')));
    case 'unconfirmed':
      // A dialog: a user who missed a toast would ask the client for the money again.
      void alertDialog({
        title: t('client.revertCheckFailedTitle'),
        message: t('invoices.chargeUnconfirmed'),
      });
  }
}

export async function takePaymentInPerson({ refetch }: Page, job: Job): Promise<void> {
  if (!job.invoice_id) return toastError(t('invoices.takePaymentNoInvoice'));
  if (!(await hasTapsSent(job))) return;
  const result = await takePayment(job.invoice_id);
  if (result.ok) {
    toast(t(result.alreadyPaid ? 'invoices.alreadyPaid' : 'invoices.paymentConfirmed'));
    await refetch();
  } else if (!result.canceled) {
    toastError(result.msg || t('invoices.couldntTake'));
  }
}
