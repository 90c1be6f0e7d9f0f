/** Moving, deleting and reordering visits. */
export const phase3 = {
  bookingChanged: 'This visit changed on another device. Refresh and try again.',
  changeDateAndRepeatOnline:
    'Changing the date and the repeat together needs a connection. Try again when you have signal.',
  changeDateAndRepeatSeparately:
    'Save the date and repeat pattern one at a time so this visit can be checked before each change.',
  crewMoveOnlineRequired: 'Connect to move this crew visit so the team can be notified.',
  dateAndRepeatFailed: 'Couldn’t save the new date and repeat. Nothing was changed.',
  dateAndRepeatLaterVisit:
    'A later visit in this series is already done, skipped or booked before this one, so its repeat can’t be rebuilt from here.',
  dateAndRepeatLaterWork:
    'A later visit in this series is started, invoiced, paid or has time recorded, so its repeat can’t be rebuilt from here.',
  followingUnavailable:
    'Future visits cannot be moved from a completed or paid visit. Choose just this visit.',
  last30Days: 'Last 30 days',
  month: 'Month',
  notify: 'Notify',
  offlineOrderReview: 'Move saved on this phone. Check the day’s order once you have signal.',
  optimize: 'Optimise',
  planDay: 'Plan the day',
  reorder: 'Reorder',
  singleVisitOnlyBody: 'The other visits in this series stay where they are.',
  singleVisitOnlyTitle: 'Move just this visit?',
  startNow: 'Start from now',
  tellClientBody: 'Review a notice for this moved visit. Nothing is sent until you confirm.',
  tellClientTitle: 'Tell the client?',
  week: 'Week',
};
