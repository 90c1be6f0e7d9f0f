export const push = {
  autopayEnded: 'They ended its mandate at their bank. Send them a new AutoPay link to charge them again.',
  autopayEndedTitle: 'AutoPay of {client} has ended',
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
  supportReply: 'Our support team has answered',
  unpaid: {
    one: 'Invoice #{number} to {client} is still not paid.',
    other: '{count} invoices are still not paid.',
  },
  unpaidTitle: 'Time to follow up',
  visitGone:
    "With its new frequency, {client}'s series has no visit near {date} any more. It had something of its own: {own}",
  visitGoneTitle: 'A visit fell away',
};
