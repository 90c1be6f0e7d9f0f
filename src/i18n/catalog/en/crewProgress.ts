/** The crew's hours, pay rates and progress; dark mode and what is new. */
export const phaseB3 = {
  darkUnavailable: 'Dark mode is unavailable while these screens are being updated.',
  doneCount: '{count} done',
  fromJobTimes: 'from job times',
  noClockOut: 'no clock out',
  pendingCount: '{count} pending',
  setRate: 'Set rate',
  skippedCount: '{count} skipped',
  teamDirectoryRetry: 'Could not refresh team details. Tap to retry.',
  teamRatesRetry: 'Could not refresh pay rates. Tap to retry.',
  whatsNewCount: "What's New ({count} unread)",
  you: '(You)',
};
