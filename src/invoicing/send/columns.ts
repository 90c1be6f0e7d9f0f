import type { Json } from '@/core/database';
import { isSameJson } from '@/core/json';
import type { JobUpdate } from '@/jobs/job';
import { itemColumns, snapshotColumns } from '../../../supabase/functions/_shared/invoices/financials';
import { newInvoiceDates, type StoredInvoiceItem } from '../financials';
import { invoiceItemsToLineItems } from '../lines/invoiceLines';
import { jobToLineItems, linesToJobColumns } from '../lines/jobLines';
import { effQty, type LineItem, sumLines } from '../lines/lineItems';
import type { BilledJob, Invoice, InvoiceSendRequest } from '../types';

// What a save writes into the rows.

/** Beside its items and their money. */
export const detailColumns = ({ job, invoiceNote, isQuote, quoteValidity }: InvoiceSendRequest) => ({
  invoice_note: invoiceNote || null,
  service_date: job.worked_on || job.scheduled_date || null,
  ...(isQuote && quoteValidity),
});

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
    ...itemColumns(request),
    ...detailColumns(request),
  } as const;
}

/** For an invoice that is still open. */
export const statusAfterSave = ({ status, last_sent_at }: Invoice): Invoice['status'] =>
  last_sent_at || status === 'sent' ? 'sent' : 'draft';

/** What a visit is worth once it is billed. One that sells a bundle of prepaid visits is worth one of them. */
export function visitColumns(job: BilledJob, items: readonly StoredInvoiceItem[]): JobUpdate {
  const bundle = items.find(({ prepaid_visits }) => (prepaid_visits ?? 0) >= 2);
  const lines = invoiceItemsToLineItems(items);
  const price = bundle?.price_per_visit ?? sumLines(lines);
  // Should the invoice become void, the visit is billed anew by its own lines, and the client's next booking is priced by
  // them. They stay while they come to the same amounts, as they know more than those of an invoice. A service that was
  // taken off the invoice stays in the visit at 0, or the first extra would pass for it.
  const amountsOf = (ofLines: readonly LineItem[]) =>
    ofLines.flatMap((line) => (line.amount ? `${line.amount} for ${effQty(line)}` : [])).sort();
  const keepsOwn = bundle || isSameJson(amountsOf(jobToLineItems({ ...job, price })), amountsOf(lines));
  // Also its own are written: another invoice, which this one replaces, may have put others in their place.
  const { extra_items, unit_line_items } = keepsOwn ? job : linesToJobColumns(lines);
  return { price, extra_items: extra_items as Json, unit_line_items: unit_line_items as Json };
}
