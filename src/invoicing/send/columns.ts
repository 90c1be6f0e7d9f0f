import type { Json } from '@/core/database';
import { isSameJson } from '@/core/json';
import type { JobUpdate } from '@/jobs/job';
import {
  itemAndMoneyColumns,
  snapshotColumns,
} from '../../../supabase/functions/_shared/invoices/financials';
import { newInvoiceDates, type StoredInvoiceItem } from '../financials';
import { invoiceItemsToLineItems } from '../lines/invoiceLines';
import { jobToLineItems, linesToJobColumns } from '../lines/jobLines';
import { effQty, type LineItem, sumLines } from '../lines/lineItems';
import type { BilledJob, Invoice, InvoiceSendRequest } from '../types';

// What a save writes into the rows.

/** The document's columns, without its items and their money. */
export const detailColumns = ({ job, invoiceNote, isQuote, quoteValidity }: InvoiceSendRequest) => ({
  invoice_note: invoiceNote || null,
  service_date: job.worked_on || job.scheduled_date || null,
  ...(isQuote && quoteValidity),
});

/** A new document's columns, except its id, number and share token. */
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
    ...itemAndMoneyColumns(request),
    ...detailColumns(request),
  } as const;
}

/** For an invoice that is still open. */
export const statusAfterSave = ({ status, last_sent_at }: Invoice): Invoice['status'] =>
  last_sent_at || status === 'sent' ? 'sent' : 'draft';

/**
 * The price and lines of a billed visit. If the invoice sells several prepaid visits, the price is that of one visit.
 */
export function visitColumns(job: BilledJob, items: readonly StoredInvoiceItem[]): JobUpdate {
  const bundle = items.find(({ prepaid_visits }) => (prepaid_visits ?? 0) >= 2);
  const lines = invoiceItemsToLineItems(items);
  const price = bundle?.price_per_visit ?? sumLines(lines);
  // If the visit's amounts match the invoice's, the visit keeps its own lines: a new invoice or booking needs their
  // details. Lines without an amount aren't compared. So if the user removes only the service from the invoice, the
  // visit keeps the service, at 0.
  const amountsOf = (ofLines: readonly LineItem[]) =>
    ofLines.flatMap((line) => (line.amount ? `${line.amount} for ${effQty(line)}` : [])).sort();
  const keepsOwn = bundle || isSameJson(amountsOf(jobToLineItems({ ...job, price })), amountsOf(lines));
  // Write the visit's own lines again, as an earlier save may have replaced them.
  const { extra_items, unit_line_items } = keepsOwn ? job : linesToJobColumns(lines);
  return { price, extra_items: extra_items as Json, unit_line_items: unit_line_items as Json };
}
