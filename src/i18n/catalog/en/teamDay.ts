/** The end of the day, and the team's progress on the run. */
export const phase8 = {
  byCrew: 'By crew',
  crewEmpty: 'No work for the team on this day.',
  crewOwed: '{count} invoices still owed · {amount}',
  crewReview: 'Review team day',
  crewShifts: 'Crew shifts',
  earned: 'Earned {amount}',
  home: 'Home',
  hours: '{count} hours',
  noClockIn: '{name} has no clock-in',
  openFullDay: 'Open full day view',
  outlierCheck: 'Check unusually priced jobs',
  overdueCount: '{count} overdue invoices',
  privacyPending:
    'Office viewing controls are unavailable until access to business totals can be revoked immediately on the server.',
  progress: '{done} of {total} done',
  run: 'Run',
  toInvoiceCount: '{count} jobs to invoice',
  whatCanSee: 'What can they see?',
};
