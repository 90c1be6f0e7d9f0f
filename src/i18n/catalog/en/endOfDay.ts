export const endOfDay = {
  chase: 'Chase',
  nextRun: 'Next run',
  nextRunJobs: {
    one: '{day} · {count} job',
    other: '{day} · {count} jobs',
  },
  notify: 'Notify',
  notMarkedDone: {
    one: '{count} job not marked done',
    other: '{count} jobs not marked done',
  },
  notMarkedDoneSub: 'From the last 7 days',
  overdue: {
    one: '{count} invoice overdue · {amount}',
    other: '{count} invoices overdue · {amount}',
  },
  overdueSub: 'Nudge, mark paid or void in Invoices & Tax',
  pendingReviewHint:
    'Check each job. Only mark it done if you completed the work. Tap the job for more options.',
  reviewSend: 'Review & send',
  toInvoice: {
    one: '{count} job to invoice · {amount}',
    other: '{count} jobs to invoice · {amount}',
  },
  toInvoiceOlder: {
    one: '{count} of these is from an earlier day',
    other: '{count} of these are from earlier days',
  },
  toSortOut: 'To sort out',
};
