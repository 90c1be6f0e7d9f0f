import { z } from 'zod';
import { compareTexts } from '@/core/compareTexts';
import type { Invoice } from '@/invoicing/types';
import type { InvoiceHistoryPage, InvoiceHistoryRow } from './types';

export const PAGE_SIZE = 50;

const count = z.int().nonnegative();
const byState = (figure: z.ZodType<number>) => z.object({ toInvoice: figure, owed: figure, paid: figure });

const HistoryPage = z.object({
  rows: z
    .array(z.object({ id: z.string(), payment_status: z.string(), _historyKey: z.string() }))
    .max(PAGE_SIZE),
  counts: byState(count),
  stats: byState(z.number()),
  totalCount: count,
  profile: z.object({}).nullable(),
  nextCursor: z.object({ date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/), id: z.string().min(1) }).nullable(),
});

/** Returns the reply unchanged. Throws if it lacks something that the list depends on. */
export function parseHistoryPage(reply: unknown): InvoiceHistoryPage {
  if (!HistoryPage.safeParse(reply).success) throw new Error('invalid_invoice_history_response');
  return reply as InvoiceHistoryPage;
}

const dateOf = (row: InvoiceHistoryRow) => row._historyDate || row.scheduled_date || row.completed_at || '';
const keyOf = (row: InvoiceHistoryRow) => row._historyKey || row.id;

/** One list, newest first. An incoming row replaces the held one with its id. */
export function mergeHistoryRows(
  held: readonly InvoiceHistoryRow[],
  incoming: readonly InvoiceHistoryRow[],
): InvoiceHistoryRow[] {
  const byId = new Map([...held, ...incoming].map((row) => [row.id, row]));
  return [...byId.values()].sort(
    (a, b) => compareTexts(dateOf(b), dateOf(a)) || compareTexts(keyOf(b), keyOf(a)),
  );
}

/** Each invoice of the rows once: several visits can share one. */
export function historyInvoices(rows: readonly InvoiceHistoryRow[]): Invoice[] {
  const invoices = rows.flatMap((row) => row.invoice ?? []);
  return [...new Map(invoices.map((invoice) => [invoice.id, invoice])).values()];
}
