/** Receipts of expenses and of paid work. */
export const phaseB1 = {
  clearExpenseSearch: 'Clear expense search',
  noInvoiceForReceipt: 'This payment was recorded on the job without an invoice.',
  notCounted: 'Not counted',
  receiptJobTitle: 'Paid work',
  receiptJobUnavailable: "Couldn't load this job. Check your connection and try again.",
  receiptStatusChanged: 'Payment status changed',
  searching: 'Searching…',
  searchRefreshFailed: "Couldn't refresh this search. Retry to check for results.",
  viewReceipt: 'View receipt',
};
