/** Jobs that were given to crew members, and what a member earned the business. */
export const admin = {
  declinedSuffix: ' ({count} declined)',
  fromJobTimes: ' (from job times)',
  jobsAssignedToYouTitle: 'Jobs assigned to you',
  jobsForDate: '{count} jobs for {date}',
  jobsMovedTo: '{count} jobs moved to {name}',
  jobsReassignedTitle: 'Jobs reassigned',
  margin: 'Margin: {amount}',
};
