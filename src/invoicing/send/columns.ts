import { readNumber, round2Money } from '@/core/money';
import { itemColumns, snapshotColumns } from '../../../supabase/functions/_shared/invoices/financials';
import { newInvoiceDates, type StoredInvoiceItem } from '../financials';
import type { Invoice, InvoiceSendRequest } from '../types';

// What a save writes into the rows.

export function contentColumns(request: InvoiceSendRequest) {
  const { job, isQuote } = request;
  return {
    ...itemColumns(request),
    invoice_note: request.invoiceNote || null,
    service_date: job.scheduled_date || null,
    ...(isQuote && request.quoteValidity),
  };
}

/** A new document, but for its id, number and share token. */
export function draftColumns(request: InvoiceSendRequest) {
  const { job, profile, userId, isQuote } = request;
  const client = job.clients;
  return {
    user_id: userId,
    client_id: client?.id ?? null,
    type: isQuote ? 'quote' : 'invoice',
    status: 'draft',
    ...snapshotColumns(client),
    ...newInvoiceDates(profile.tzid, profile.country),
    ...contentColumns(request),
  } as const;
}

export function statusAfterSave({
  status,
  last_sent_at,
}: Pick<Invoice, 'status' | 'last_sent_at'>): Invoice['status'] {
  if (status === 'paid' || status === 'void') return status;
  return last_sent_at || status === 'sent' ? 'sent' : 'draft';
}

/** A visit that sells a bundle of prepaid visits is still worth one of them. */
export function visitPrice(items: readonly StoredInvoiceItem[]): number {
  const bundle = items.find(({ prepaid_visits }) => (prepaid_visits ?? 0) >= 2);
  return bundle?.price_per_visit ?? round2Money(items.reduce((sum, { price }) => sum + readNumber(price), 0));
}
