/** Moving many jobs at once. */
export const phaseM1 = {
  alreadyThere: 'Already on its best day.',
  bestSpotsSub: 'Spreads them over the next 7 days where there is room, near your other jobs.',
  bestSpotsTitle: 'Find the best free spots',
  dayCount: {
    one: '{count} day',
    other: '{count} days',
  },
  daysResult: {
    one: 'On {count} day.',
    other: 'Across {count} days.',
  },
  everyNoUndo: 'Undo will not be offered: future visits in these series are rebuilt.',
  fixedAt: 'Fixed {time}',
  fixedClash: 'Fixed at {time}, and {date} already has a fixed job then.',
  fixedTime: 'Fixed time',
  hideList: 'Hide list',
  leftBehind: {
    one: '{count} job stays where it is',
    other: '{count} jobs stay where they are',
  },
  loadFailed: 'Could not load these jobs. Check your connection.',
  moneyThisVisitOnly: 'Paid or invoiced visits move this visit only. Their future visits stay as they are.',
  move: 'Move',
  moveBestSpots: {
    one: 'Move {count} job to the best free spot',
    other: 'Move {count} jobs to the best free spots',
  },
  moveButton: {
    one: 'Move {count} job',
    other: 'Move {count} jobs',
  },
  movedResult: {
    one: '{count} job moved.',
    other: '{count} jobs moved.',
  },
  movePickDay: {
    one: 'Move {count} job to {date}',
    other: 'Move {count} jobs to {date}',
  },
  moveShort: 'Move',
  moveSwap: 'Swap {source} with {target}',
  nextWorkingDay: 'The next working day',
  noPending: 'No pending jobs on {date}.',
  noRoom: 'No room in the next 7 days.',
  nothingMoved: 'Nothing moved.',
  notTried: 'Not moved: the move stopped early.',
  noUndo: 'Undo is not available for this move.',
  offlineList: 'You are offline. You can look, but moving jobs needs internet.',
  paid: 'Paid',
  pickDaySub: 'Choose the day. They go on the end of that day’s run.',
  pickDayTitle: 'Pick a day',
  pickTheDay: 'Pick the day',
  prepaid: 'Prepaid',
  processing: 'Processing',
  pushAlongDetail:
    'Only a day that gets too full pushes its own jobs along. Fixed appointments never move. Days off are skipped. It stops after {max} days.',
  pushAlongSub:
    'Moves them to the next working day. If that day gets too full, its jobs move along a day too (up to {max} days).',
  pushAlongSubDay:
    'Moves them to {date}. If that day gets too full, its jobs move along a day too (up to {max} days).',
  pushAlongTitleDay: '{day}, and push the rest along',
  pushFixedStay: {
    one: '{count} fixed appointment stays where it is.',
    other: '{count} fixed appointments stay where they are.',
  },
  pushLine: '{name}: {from} to {to}',
  pushNoOthers: 'No other jobs need to move.',
  pushOthers: {
    one: '{count} other job in the following {days} moves one working day later.',
    other: '{count} other jobs on the following {days} move one working day later.',
  },
  pushOverfull: '{date} will be over its usual hours.',
  pushStayLine: '{name}: stays on {date} (fixed time)',
  queuedOffline:
    'The connection dropped. The last move is saved on this phone and syncs when you are back online. Undo is not available.',
  seriesRefusedHint: 'Their later visits stay on the old day: move those from the job card.',
  seriesSkipped: {
    one: 'The move stopped early, so {count} repeating series was not changed. Its later visits stay on the old day.',
    other:
      'The move stopped early, so {count} repeating series were not changed. Their later visits stay on the old day.',
  },
  showList: 'Show list',
  stopped: 'Stopped early: the connection or the server failed. The jobs listed below did not move.',
  swapButton: 'Swap the two days',
  swapDetail: {
    one: '{count} job from {target} comes back to {source}.',
    other: '{count} jobs from {target} come back to {source}.',
  },
  swapEmpty: '{date} has no pending jobs to swap. Use Pick a day instead.',
  swapNeedsAll: 'Swap with another day shows when every job is ticked.',
  swapSub: 'This day’s jobs and the other day’s jobs trade places.',
  swapTitle: 'Swap with another day',
  tellClients: {
    one: 'Tell this client',
    other: 'Tell these {count} clients',
  },
  title: 'Move jobs',
  tomorrow: 'Tomorrow',
  undoAfter: 'You can undo this straight after.',
  undone: {
    one: '{count} job moved back.',
    other: '{count} jobs moved back.',
  },
  unknownResult: {
    one: 'Could not confirm where {count} job is now. Check the run before trying again.',
    other: 'Could not confirm where {count} jobs are now. Check the run before trying again.',
  },
  unknownState: 'Could not confirm where this job is now. Check it before trying again.',
  where: 'Where',
  whereTitle: {
    one: 'Where should this job go?',
    other: 'Where should these {count} jobs go?',
  },
  which: 'Which',
  whichCount: '{selected} of {total} jobs will move',
  whichTitle: 'Which jobs?',
};
