import { alertDialog, toast, toastError } from '@/core/dialogs';
import { currentBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { amountOf } from '../../../supabase/functions/_shared/invoices/amountAsked';
import { insertCarrierJob } from '@/invoicing/charging/carrierJob';
import { type ChargeResult, requestCharge } from '@/invoicing/charging/chargeCall';
import { confirmCharge } from '@/invoicing/charging/confirmCharge';
import { takePayment } from '../processor/takePayment';
import type { InvoiceHistoryRow } from './history/types';
import { invoiceIdOf } from './rows';

// Collects a row's invoice through the card processor. Both functions show their own result, and never throw.

type Reload = () => Promise<void>;

const logFailure = (event: string, row: InvoiceHistoryRow, failure: unknown) =>
  logger.logEvent(event, { jobId: row.id, reason: messageOf(failure).slice(0, 80) });

/** Charges the client's saved card or bank account. */
export async function chargeNow(row: InvoiceHistoryRow, reload: Reload): Promise<void> {
  logger.logEvent('charge_now_pressed', { jobId: row.id });
  const invoiceId = invoiceIdOf(row);
  if (!invoiceId) return toastError(t('invoices.takePaymentNoInvoice'));
  if (!(await confirmCharge())) return;
  const jobId = row._invoiceId ? await prepareCarrierJob(row, invoiceId) : row.id;
  if (!jobId) return;

  toast(t('invoices.chargingNow'));
  const result = await requestCharge(jobId, invoiceId);
  if (result.outcome === 'failed') logFailure('charge_now_failed', row, result.failure);
  tellOf(result);
  await reload();
}

/** Creates the hidden job that a charge needs. Returns its id, or nothing after an error message. */
async function prepareCarrierJob(row: InvoiceHistoryRow, invoice_id: string): Promise<string | void> {
  const [client_id, user_id] = [row.client?.id, currentBusinessId()];
  if (!client_id) return toastError(t('invoices.noClientToCharge'));
  if (!user_id) return toastError(t('invoices.couldNotResolveAccount'));
  const price = row.invoice ? amountOf(row.invoice) : (row.price ?? 0);
  try {
    return await insertCarrierJob({ user_id, client_id, invoice_id, price });
  } catch (failure) {
    logFailure('charge_now_prepare_failed', row, failure);
    toastError(t('invoices.chargePrepareFailed'));
  }
}

function tellOf(result: ChargeResult): void {
  switch (result.outcome) {
    case 'succeeded':
      return toast(t('invoices.chargeSuccess'));
    case 'processing':
      return toast(t('invoices.chargeProcessing'));
    case 'already_paid':
      return toast(t('invoices.chargeAlreadyPaid'));
    case 'refused':
      return toastError(result.text ?? t('invoices.chargeFailedUnknown'));
    case 'failed':
      return toastError(t('invoices.chargeFailedGeneric'));
    case 'unconfirmed':
      // A dialog, as whoever missed a toast would ask the client for the money again.
      void alertDialog({
        title: t('client.revertCheckFailedTitle'),
        message: t('invoices.chargeUnconfirmed'),
      });
  }
}

export async function takePaymentInPerson(row: InvoiceHistoryRow, reload: Reload): Promise<void> {
  const invoiceId = invoiceIdOf(row);
  if (!invoiceId) return toastError(t('invoices.takePaymentNoInvoice'));
  // The payment gives the jobs a new version, and changes that still wait on the phone could then be dropped.
  if (!(await sendWaitingTaps((job) => job.invoice_id === invoiceId))) {
    return tellNotTaken(t('common.connectionRetry'));
  }
  const result = await takePayment(invoiceId);
  if (result.ok) {
    toast(t(result.alreadyPaid ? 'invoices.alreadyPaid' : 'invoices.paymentConfirmed'));
    await reload();
  } else if (!result.canceled) {
    tellNotTaken(result.msg);
  }
}

const tellNotTaken = (reason: string) => toastError(`${t('invoices.couldntTake')} — ${reason}`);
