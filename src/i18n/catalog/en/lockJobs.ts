export const lockJobs = {
  dropRefused: 'A locked job stays at its time, so that move would put two locks out of order.',
  helperLock:
    "The run of the person helping on {name} at {time} can't be ordered around that job without a clash, so their run was not changed.",
  lock: 'Lock',
  lockAtTime: 'Lock at a time',
  lockedNoDrag: 'Locked at its time. Unlock it to move it.',
  locksChanged: 'A locked time changed while optimising. Nothing was moved. Try again.',
  nothingSaved: 'Nothing was saved. Your order and locks are as they were.',
  overdue: "The {time} lock on {name} has passed and the job isn't started, so it is kept next in the run.",
  partialSaved:
    'Some locks were saved, but not all, and the order was not saved. Check the day and try again.',
  recurringNote: 'For a repeating job you choose this visit or all following when you save.',
  reordered: 'Locked jobs were put where their times fall. Save to keep this order.',
  reorderHelp:
    'Drag to reorder. Tap the lock to keep a job at its time. To start from a job, lock it at your start time; to end at a job, lock it at your finishing time.',
  reorderHelpMultiCrew:
    "Drag to set the day's order. Each person's run follows it. Tap the lock to keep a job at its time. To start from a job, lock it at the start time; to end at a job, lock it at the finishing time.",
  rowLock: 'Lock {name} at a time',
  rowUnlock: '{name} is locked at {time}. Tap to change or unlock.',
  saved: 'Locked at {time}.',
  saveFailed: "Couldn't save the lock. Nothing else was changed.",
  sharedLock:
    'This run shares jobs with someone else. The new order would make them late for {name} at {time}, so the run was not changed.',
  sheetHint: 'This job stays at this time. Optimise routes the rest of the day around it.',
  spill: {
    one: "{count} job doesn't fit before your {time} lock and is placed after it.",
    other: "{count} jobs don't fit before your {time} lock and are placed after it.",
  },
  tooTight:
    'The {time} lock on {name} clashes with another lock or with work already started. The order was not changed. Unlock it, or mark the started work done, to optimise the rest.',
  tooTightRun:
    "The {time} lock on {name} clashes with another lock or with work already started, so that person's run was not changed. The others were optimised.",
  unlock: 'Unlock',
  unlocked: 'Unlocked.',
};
