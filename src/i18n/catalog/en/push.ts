export const push = {
  frequencyChanged: 'Some of your repeating jobs have a new frequency. Check your next days.',
  jobLine: '{client} — {service} on {date}',
  jobRemovedTitle: 'Job removed from your run',
  matchedToInvoice: 'Matched to invoice #{number}',
  newJobTitle: 'New job added',
};
