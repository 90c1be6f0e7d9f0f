export const push = {
  autopayEnded: 'They cancelled it at their bank. Send them a new AutoPay link to charge them again.',
  autopayEndedTitle: "{client}'s AutoPay has ended",
  autopayStopped: 'They stopped it on their client page. They can set it up again there.',
  briefing: {
    one: '{count} job today, worth {amount}.',
    other: '{count} jobs today, worth {amount}.',
  },
  contractCancelled: '{client} cancelled their contract',
  frequencyChanged: 'Some of your repeating jobs have a new frequency. Check your next days.',
  jobLine: '{client} — {service} on {date}',
  jobRemovedTitle: 'Job removed from your run',
  matchedToInvoice: 'Matched to invoice #{number}',
  newJobTitle: 'New job added',
  pictureReply: "Sent a picture, which can't be shown here.",
  quoteAccepted: '{client} accepted your quote',
  supportReply: 'Our support team has answered',
  unpaid: {
    one: 'Invoice #{number} to {client} is still not paid.',
    other: '{count} invoices are still not paid.',
  },
  unpaidTitle: 'Time to follow up',
  unsentBill: {
    one: "Invoice #{number} for {client}'s season could not be sent automatically. Open it to send or share it.",
    other:
      'These invoices for seasons could not be sent automatically. Open each to send or share it.\n{bills}',
  },
  unsentBillTitle: { one: 'Send {client} their bill', other: 'Send {count} clients their bills' },
  visitGone: "{client}'s visit on {date} doesn't fit the new frequency. It had its own details: {own}",
  visitGoneTitle: 'A visit was removed',
};
