interface InvoiceAmounts {
  /** What the client pays, with the card fee when it is passed on. */
  total_amount?: unknown;
  /** What is left of it for the business after the card fee. */
  net_amount?: unknown;
  fees_passed?: unknown;
}

/** What a text about an invoice asks for: without online payments there is no card fee to pass on. */
export function invoiceTextAmount(invoice: InvoiceAmounts, isOnlinePaymentsOff: boolean): number {
  const total = Number(invoice.total_amount) || 0;
  const net = Number(invoice.net_amount) || 0;
  const isFeeIncluded = invoice.fees_passed && net > 0 && net < total;
  return isOnlinePaymentsOff && isFeeIncluded ? net : total;
}
