export const push = {
  jobLine: '{client} — {service} on {date}',
  jobRemovedTitle: 'Job removed from your run',
  newJobTitle: 'New job added',
};
