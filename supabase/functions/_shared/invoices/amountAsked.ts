import { isOneOf, PAID_INVOICE_STATUSES } from '../states.ts';

interface InvoiceAmounts {
  /** What the client pays online, with the card fee when it is passed on. */
  total_amount?: unknown;
  /** What the business receives after the card fee. */
  net_amount?: unknown;
  fees_passed?: unknown;
}

/** What an invoice asks for. A passed-on card fee is only for clients who pay online. */
export function invoiceTextAmount(invoice: InvoiceAmounts, isOnlinePaymentsOff: boolean): number {
  const total = Number(invoice.total_amount) || 0;
  const net = Number(invoice.net_amount) || 0;
  const isFeeIncluded = invoice.fees_passed && net > 0 && net < total;
  return isOnlinePaymentsOff && isFeeIncluded ? net : total;
}

/** What was paid, or else what is owed without the card fee. */
export const amountOf = (invoice: InvoiceAmounts & { status?: string | null }): number =>
  invoiceTextAmount(invoice, !isOneOf(PAID_INVOICE_STATUSES, invoice.status));
