import { isOneOf, NOTHING_PAID_STATES } from '@/core/states';
import type { WizardJob } from '@/invoicing/wizard/engine/types';
import type { InvoiceHistoryRow, StatusFilter } from './history/types';

/** No money has moved for the row yet. */
export const hasNoPayment = (row: InvoiceHistoryRow): boolean =>
  isOneOf(NOTHING_PAID_STATES, row.payment_status);

export const invoiceIdOf = (row: InvoiceHistoryRow): string | null =>
  row._invoiceId ?? row.invoice_id ?? null;

/**
 * The wizard edits the invoice that `invoice_id` names, so a row without a job gets its invoice's id there.
 * `_isStandaloneInvoice` tells the wizard that there is no job to read.
 */
export function wizardJobOf(row: InvoiceHistoryRow): WizardJob {
  const job = { ...row, clients: row.client };
  if (!row._invoiceId) return job;
  // The row's own day is the day of issue, which the wizard would save as the day of the work.
  const scheduled_date = row.invoice?.service_date;
  return { ...job, scheduled_date, invoice_id: row._invoiceId, _isStandaloneInvoice: true };
}

/** The payment states of each filter, as in the backend. */
const PILL_STATES = {
  unpaid: ['unpaid'],
  invoiced: ['invoiced', 'failed', 'processing'],
  paid: ['paid'],
} as const;

/** Searches the rows at hand, until the backend has answered. */
export function rowsMatching(rows: InvoiceHistoryRow[], search: string, status: StatusFilter) {
  const wanted = search.trim().toLowerCase();
  return rows.filter(
    ({ client, service_type, invoice, payment_status }) =>
      (status === 'all' || isOneOf(PILL_STATES[status], payment_status)) &&
      [client?.name, service_type, invoice?.invoice_number && `INV-${invoice.invoice_number}`].some((text) =>
        (text || '').toLowerCase().includes(wanted),
      ),
  );
}
