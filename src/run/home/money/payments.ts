import { humanizeDbError } from '@/core/dbErrors';
import { alertDialog } from '@/core/dialogs';
import { isOneOf, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { t, type TextKey } from '@/i18n/messages';
import { isMoneyCommitted } from '@/jobs/job';
import { invokeChargeClient } from '@/payments/charges';
import { takePayment } from '@/payments/processor/takePayment';
import { confirmCharge } from '@/invoicing/charging/confirmCharge';
import { invokeMarkPaid, markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { confirmVoidInvoice, voidUnpaidInvoice } from '@/jobs/writes/voidInvoices';
import { pulseSuccess } from '@/platform/haptics';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';

// Payments are never queued: each function waits for the backend, and tells the user if it fails.

type Job = Pick<HomeJob, 'id' | 'invoice_id' | 'payment_status'>;

const tell = (titleKey: TextKey, message: string) => alertDialog({ title: t(titleKey), message });

/** Sends the job's waiting changes first: after the payment they could be too old, and be dropped. */
async function hasTapsSent({ id }: Job): Promise<boolean> {
  if (await sendWaitingTaps([id])) return true;
  await tell('invoices.syncError', t('common.connectionRetry'));
  return false;
}

export async function voidJobInvoice({ data, setNotice }: HomeScope, job: Job): Promise<void> {
  if (!job.invoice_id) return;
  setNotice(null);
  if (isOneOf(SETTLED_OR_SETTLING_STATES, job.payment_status)) {
    return setNotice(`${t('invoices.cannotVoid')} — ${t('invoices.cannotVoidBody')}`);
  }
  if (!(await confirmVoidInvoice())) return;
  if (!(await hasTapsSent(job))) return;
  await voidUnpaidInvoice(job.invoice_id).catch((failure: unknown) =>
    tell('invoices.couldNotVoidTitle', humanizeDbError(failure, t('common.refreshRetry'))),
  );
  await data.fetchRemoteData();
}

export async function markJobPaid({ data }: HomeScope, job: Job): Promise<void> {
  if (isMoneyCommitted(job.payment_status)) return tell('term.invoice', t('invoices.statusReadOnly'));
  if (!(await hasTapsSent(job))) return;
  pulseSuccess();
  if (job.invoice_id) {
    const remark = await markInvoicePaid(job.invoice_id);
    if (remark) await alertDialog(remark);
  } else if ((await markJobPaidNoInvoice(job.id)).error) {
    await tell('invoices.syncError', t('invoices.couldNotUpdateStatus'));
  }
  await data.fetchRemoteData();
}

/** Unlike `markJobPaid`, also takes an invoice whose payment is "processing": that payment may have stalled. */
export async function markPaidFromSheet(scope: HomeScope, job: Job): Promise<void> {
  if (!job.invoice_id) return markJobPaid(scope, job);
  if (!(await hasTapsSent(job))) return;
  const remark = await markInvoicePaid(job.invoice_id);
  if (remark) void alertDialog(remark);
  await scope.data.fetchRemoteData();
}

/** Returns what the user has to be told, or null. */
async function markInvoicePaid(invoiceId: string) {
  const result = await invokeMarkPaid(invoiceId);
  if (!result.ok) return { title: t('invoices.couldntMarkPaid'), message: result.msg };
  return result.warning ? { title: t('invoices.markedPaidWarningTitle'), message: result.warning } : null;
}

export async function chargeSavedMethod({ data }: HomeScope, job: Job): Promise<void> {
  if (!job.invoice_id || !(await hasTapsSent(job)) || !(await confirmCharge())) return;
  const { title, message } = await invokeChargeClient(job.id, job.invoice_id);
  await alertDialog({ title, message });
  await data.fetchRemoteData();
}

export async function takePaymentInPerson({ data }: HomeScope, job: Job): Promise<void> {
  if (!job.invoice_id || !(await hasTapsSent(job))) return;
  const result = await takePayment(job.invoice_id);
  if (result.ok) {
    await tell(
      'invoices.paymentTaken',
      t(result.alreadyPaid ? 'invoices.alreadyPaid' : 'invoices.paymentConfirmed'),
    );
    await data.fetchRemoteData();
  } else if (!result.canceled) {
    await tell('invoices.couldntTake', result.msg);
  }
}
