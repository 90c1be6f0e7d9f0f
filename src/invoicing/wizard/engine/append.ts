import type { Row } from '@/core/database';
import { isOneOf, OPEN_INVOICE_STATUSES, SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { t, type TextKey } from '@/i18n/messages';
import type { JobRow } from '@/jobs/job';
import { invoiceItemsToLineItems } from '../../lines/invoiceLines';
import { jobToLineItems } from '../../lines/jobLines';
import { type LineItem, makeLineId } from '../../lines/lineItems';

// A follow-up visit can be booked for an earlier invoice. Its lines are then added to that invoice, if it is still
// open.

export type AppendInvoice = Pick<
  Row<'invoices'>,
  'id' | 'invoice_number' | 'status' | 'items' | 'type' | 'seasonal_plan_id' | 'processing_at'
>;

export const billsJob = (lines: readonly Pick<LineItem, 'source_job_id'>[], jobId: string): boolean =>
  lines.some((line) => line.source_job_id === jobId);

export const isAlreadyAppended = (invoice: AppendInvoice, followUpId: string): boolean =>
  invoice.status !== 'void' && billsJob(invoiceItemsToLineItems(invoice.items), followUpId);

export const followUpLines = (followUp: JobRow): LineItem[] =>
  jobToLineItems(followUp).map((line) => ({ ...line, id: makeLineId(), source_job_id: followUp.id }));

/** Why the follow-up can't be added to the invoice, in words. Null if it can. */
export function appendFallbackReasonFor(
  invoice: AppendInvoice | null,
  mainJob: JobRow | null,
  followUp: JobRow,
): string | null {
  if (!invoice) return t('invoiceWizard.appendReasonGone');
  const reason = invoiceObstacle(invoice) ?? jobObstacle(mainJob, followUp);
  if (!reason) return null;
  const isMidSentence = reason === 'invoiceWizard.appendReasonJobGone';
  return t(reason, { num: invoiceName(invoice.invoice_number, isMidSentence) });
}

function invoiceObstacle({
  type,
  seasonal_plan_id,
  status,
  processing_at,
  items,
}: AppendInvoice): TextKey | null {
  if (type === 'quote') return 'invoiceWizard.appendReasonQuote';
  if (seasonal_plan_id) return 'invoiceWizard.appendReasonSeasonal';
  if (status === 'paid') return 'invoiceWizard.appendReasonPaid';
  if (status === 'void') return 'invoiceWizard.appendReasonVoided';
  if (status === 'processing' || processing_at) return 'invoiceWizard.appendReasonSettling';
  if (!isOneOf(OPEN_INVOICE_STATUSES, status)) return 'invoiceWizard.appendReasonCantTakeLine';
  const isBundle = invoiceItemsToLineItems(items).some((line) => (line.prepaid_visits ?? 0) >= 2);
  return isBundle ? 'invoiceWizard.appendReasonPrepaidBundle' : null;
}

function jobObstacle(mainJob: JobRow | null, followUp: JobRow): TextKey | null {
  if (!mainJob) return 'invoiceWizard.appendReasonJobGone';
  if (mainJob.client_id !== followUp.client_id) return 'invoiceWizard.appendReasonDifferentClient';
  const isSettled = isOneOf(SETTLED_OR_SETTLING_STATES, mainJob.payment_status);
  return isSettled ? 'invoiceWizard.appendReasonAlreadySettled' : null;
}

function invoiceName(number: number | null, isMidSentence: boolean): string {
  if (number === null) {
    return t(isMidSentence ? 'invoiceWizard.appendNumGenericLower' : 'invoiceWizard.appendNumGeneric');
  }
  return t(isMidSentence ? 'invoiceWizard.appendNumLower' : 'invoiceWizard.appendNum', { number });
}
