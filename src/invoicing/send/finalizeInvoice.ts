import { t } from '@/i18n/messages';
import type { ChargeOutcome, DeliveryMode, Invoice, InvoiceSendRequest } from '../types';
import { rethrowWithText } from './failures';
import { fetchInvoice, updateUnless } from './sendData';
import { isStandaloneInvoice } from './standaloneInvoice';
import { closeVisit } from './visitWrites';

const failed = rethrowWithText('invoiceWizard.failedToFinaliseInvoice');

/**
 * Finishes a saved document. Unless the user only wants to save it, marks it as sent and updates its visit. Its errors
 * are in words for the user.
 */
export async function finalizeInvoice(
  { job }: InvoiceSendRequest,
  invoiceId: string,
  mode: DeliveryMode,
  charge?: ChargeOutcome | null,
  pdfPath?: string | null,
): Promise<void> {
  const isDelivery = mode !== 'update_only' && mode !== 'download_pdf';
  const charged = mode === 'charge' ? charge?.paymentStatus : undefined;
  const isSettling = charged === 'processing';
  const columns = {
    pdf_storage_path: pdfPath ?? null,
    ...(isDelivery && { status: 'sent' as const }),
    ...(isSettling && { processing_at: new Date().toISOString() }),
  };
  // If the bank has declined meanwhile, setting `processing_at` would lock the invoice.
  const barred: Invoice['status'][] = isSettling ? ['paid', 'void', 'failed'] : ['paid', 'void'];
  const written = await updateUnless(invoiceId, barred, columns).catch(failed);

  if (!written) {
    const { status } = await fetchInvoice(invoiceId).catch(failed);
    // After a charge the backend has, as a rule, marked the invoice and its visits already.
    if (status === 'paid' && (mode === 'charge' || charge?.paymentStatus === 'succeeded')) return;
    if (status === 'processing' && isSettling) return;
    if (status === 'failed' && isSettling) throw new Error(t('invoiceWizard.paymentDeclined'));
    throw new Error(
      t(status === 'paid' ? 'invoices.alreadyPaid' : 'invoiceWizard.invoiceLockedCannotChange'),
    );
  }

  if (!isDelivery || isStandaloneInvoice(job)) return;
  const visit = written.visits.find(({ id }) => id === job.id);
  const payment = isSettling ? 'processing' : 'invoiced';
  await closeVisit(job, visit, charged === 'succeeded' ? null : payment);
}
