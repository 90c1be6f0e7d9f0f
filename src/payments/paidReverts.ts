import { getClient } from '@/core/backend/state';
import { type Embedded, embeddedRow } from '@/core/embedded';
import { dataOf } from '@/core/net';
import { subscribeLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { type ReceivedPayment, wasPaidOnline } from '../../supabase/functions/_shared/invoices/financials';

// What the card processor has collected, or is collecting, can't be marked unpaid by hand: the client could be
// charged again. Only a refund takes it back.

export let STRIPE_PAID_REVERT_TITLE: string;
export let STRIPE_PAID_REVERT_MESSAGE: string;
let PAYMENT_SETTLING_TITLE: string;
let PAYMENT_SETTLING_MESSAGE: string;
let REVERT_CHECK_FAILED_TITLE: string;
let REVERT_CHECK_FAILED_MESSAGE: string;

function takeTexts(): void {
  STRIPE_PAID_REVERT_TITLE = t('client.stripePaidTitle');
  STRIPE_PAID_REVERT_MESSAGE = t('client.stripePaidBody');
  PAYMENT_SETTLING_TITLE = t('client.paymentSettlingTitle');
  PAYMENT_SETTLING_MESSAGE = t('client.paymentSettlingBody');
  REVERT_CHECK_FAILED_TITLE = t('client.revertCheckFailedTitle');
  REVERT_CHECK_FAILED_MESSAGE = t('client.revertCheckFailedBody');
}
takeTexts();
subscribeLanguage(takeTexts);

/** Checks the invoice if its payment columns were loaded, or else the job. */
export function jobLooksStripePaid(
  job?: (ReceivedPayment & { invoice?: Embedded<ReceivedPayment> }) | null,
): boolean {
  if (!job) return false;
  const invoice = embeddedRow(job.invoice);
  const tellsOfPayment = invoice && ('stripe_payment_intent_id' in invoice || 'stripe_fee' in invoice);
  return wasPaidOnline(tellsOfPayment ? invoice : job);
}

interface Delivery {
  last_sent_at?: string | null;
  sent_via?: string | null;
}

export const reopenedInvoiceStatus = (invoice?: Delivery | null): 'sent' | 'draft' =>
  invoice?.last_sent_at || invoice?.sent_via ? 'sent' : 'draft';

export function reopenedJobStatus(
  job?: { _invoiceId?: string | null; invoice_id?: string | null; invoice?: Embedded<Delivery> } | null,
): 'invoiced' | 'unpaid' {
  if (!job?._invoiceId && !job?.invoice_id) return 'unpaid';
  return reopenedInvoiceStatus(embeddedRow(job.invoice)) === 'sent' ? 'invoiced' : 'unpaid';
}

export type RevertCheck = 'ok' | 'stripe_paid' | 'processing' | 'unknown';

/** For a banner: the title, and the message on the next line. */
export const revertRefusalText = (check: Exclude<RevertCheck, 'ok'>): string =>
  ({
    stripe_paid: `${STRIPE_PAID_REVERT_TITLE}\n${STRIPE_PAID_REVERT_MESSAGE}`,
    processing: `${PAYMENT_SETTLING_TITLE}\n${PAYMENT_SETTLING_MESSAGE}`,
    unknown: `${REVERT_CHECK_FAILED_TITLE}\n${REVERT_CHECK_FAILED_MESSAGE}`,
  })[check];

const READ_MS = 8000;

/** Whether a paid invoice or job can be marked unpaid by hand. Checks the invoice, or else the job. Never throws. */
export async function checkPaidRevert(ids: {
  invoiceId: string | null;
  jobId: string | null;
}): Promise<RevertCheck> {
  try {
    if (ids.invoiceId) return await checkInvoice(ids.invoiceId);
    return ids.jobId ? await checkJob(ids.jobId) : 'ok';
  } catch {
    return 'unknown';
  }
}

async function checkInvoice(id: string): Promise<RevertCheck> {
  const read = getClient()
    .from('invoices')
    .select('status, stripe_payment_intent_id, stripe_fee')
    .eq('id', id);
  const invoice = await dataOf(read.maybeSingle(), READ_MS);
  return invoice?.status === 'paid' && wasPaidOnline(invoice) ? 'stripe_paid' : 'ok';
}

async function checkJob(id: string): Promise<RevertCheck> {
  const read = getClient()
    .from('jobs')
    .select('payment_status, stripe_payment_intent_id, stripe_fee')
    .eq('id', id);
  const job = await dataOf(read.maybeSingle(), READ_MS);
  if (job?.payment_status === 'processing') return 'processing';
  return job?.payment_status === 'paid' && wasPaidOnline(job) ? 'stripe_paid' : 'ok';
}

/**
 * "noop": the invoice was no longer paid, or the card processor collected the money. "voided": the backend voided it.
 */
export async function revertPaidInvoice(
  invoiceId: string,
  status: 'sent' | 'draft',
): Promise<'reverted' | 'voided' | 'noop'> {
  const update = getClient()
    .from('invoices')
    .update({ status, paid_at: null, processing_at: null })
    .eq('id', invoiceId)
    .eq('status', 'paid')
    .or('stripe_payment_intent_id.is.null,stripe_fee.eq.0');
  // Before version 14.4, PostgREST refuses the `or` above if its columns aren't selected.
  const answered = update.select('status, stripe_payment_intent_id, stripe_fee').maybeSingle();
  const invoice = await dataOf(answered, 10_000);
  if (!invoice) return 'noop';
  return invoice.status === 'void' ? 'voided' : 'reverted';
}
