export const frequency = {
  biMonthly: 'Bi-Monthly (8w)',
  daily: 'Daily',
  fortnightly: 'Fortnightly',
  monthly4w: 'Monthly (4w)',
  quarterly: 'Quarterly',
  sixMonths: '6 Months',
  sixWeekly: '6 Weekly',
  threeWeekly: '3 Weekly',
  weekly: 'Weekly',
};
