// Other screens can open one invoice in the invoices workspace. The workspace searches for it first.

export const clientInvoiceSearch = (invoiceNumber: number | null | undefined, clientName: string): string =>
  typeof invoiceNumber === 'number' ? `INV-${invoiceNumber}` : clientName;

export const findInvoiceHistoryRow = <Row extends { invoice_id?: string | null; _invoiceId?: string | null }>(
  rows: readonly Row[],
  invoiceId: string,
): Row | undefined => rows.find((row) => row.invoice_id === invoiceId || row._invoiceId === invoiceId);

/** What to do next while the workspace loads its list page by page. */
export function focusedInvoiceStep(
  found: boolean,
  pageLoadFailed: boolean,
  hasMore: boolean,
  loadingMore: boolean,
): 'open' | 'failed' | 'wait' | 'loadMore' {
  if (found) return 'open';
  if (pageLoadFailed) return 'failed';
  if (loadingMore) return 'wait';
  return hasMore ? 'loadMore' : 'failed';
}
