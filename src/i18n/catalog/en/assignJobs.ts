export const assignJobs = {
  addHelperSub: 'A second worker joins them. The main worker stays.',
  addHelperTitle: 'Add a helper',
  already: {
    one: '{count} job is already set this way. It stays as it is.',
    other: '{count} jobs are already set this way. They stay as they are.',
  },
  assign: 'Assign',
  buttonAddHelper: {
    one: 'Add helper to {count} job',
    other: 'Add helper to {count} jobs',
  },
  buttonGive: {
    one: 'Give {count} job',
    other: 'Give {count} jobs',
  },
  buttonRemoveHelper: {
    one: 'Remove helper from {count} job',
    other: 'Remove helper from {count} jobs',
  },
  buttonTakeOff: {
    one: 'Take off {count} job',
    other: 'Take off {count} jobs',
  },
  buttonUnassign: {
    one: 'Unassign {count} job',
    other: 'Unassign {count} jobs',
  },
  cardButton: 'Assign jobs',
  changedElsewhere: 'This job changed on another device, so it was left alone.',
  changedResult: {
    one: '{count} job changed.',
    other: '{count} jobs changed.',
  },
  crewPickUp: 'Crew phones pick up the change when they next open the app.',
  failedFallback: 'Could not save. Check your connection.',
  giveSub: 'Changes the main worker.',
  giveTitle: 'Give them to someone',
  headlineAddHelper: {
    one: 'Add {name} as helper on {count} job',
    other: 'Add {name} as helper on {count} jobs',
  },
  headlineGive: {
    one: 'Give {count} job to {name}',
    other: 'Give {count} jobs to {name}',
  },
  headlineRemoveHelper: {
    one: 'Remove the helper from {count} job',
    other: 'Remove the helper from {count} jobs',
  },
  headlineTakeOff: {
    one: 'Take {name} off {count} job',
    other: 'Take {name} off {count} jobs',
  },
  headlineUnassign: {
    one: 'Make {count} job unassigned',
    other: 'Make {count} jobs unassigned',
  },
  helperDropped: {
    one: 'The helper on {count} job comes off too: a helper needs a main worker.',
    other: 'The helpers on {count} jobs come off too: a helper needs a main worker.',
  },
  helperKept: {
    one: 'The helper on {count} job stays on.',
    other: 'The helpers on {count} jobs stay on.',
  },
  helperPromoted: {
    one: '{name} was the helper on {count} job and becomes the main worker.',
    other: '{name} was the helper on {count} jobs and becomes the main worker.',
  },
  loadFailed: 'Assigning jobs needs internet. Could not load the jobs.',
  me: 'Me',
  menuItem: 'Assign jobs',
  needsInternet: 'Assigning jobs needs internet. Connect and try again.',
  noPending: 'No pending jobs on {date}.',
  noPeople: 'No team members to choose. Add your crew in Team.',
  nothingChanged: 'Nothing changed.',
  nothingToChange: 'Nothing to change. Go back and tick other jobs or choose someone else.',
  notifiedResult: {
    one: '{count} person was notified.',
    other: '{count} people were notified.',
  },
  notifyNote: {
    one: '{names} will get one notification.',
    other: '{names} will each get one notification.',
  },
  notTried: 'Not changed: it stopped early.',
  pickPerson: 'Who?',
  reasonHasHelper: 'Already has {name} as helper. Remove the helper first to change it.',
  reasonIsMain: '{name} is already the main worker.',
  reasonNoMain: 'No main worker yet. Give it to someone first.',
  reasonOnSite: 'On site now. Change it from the job when the visit is finished.',
  reasonPaid: 'Paid or payment in progress, so the helper is left as it is.',
  removeHelperSub: 'Takes the second worker off. The main worker stays.',
  removeHelperTitle: 'Remove the helper',
  repeatNote: 'Only these visits change. Other visits of a repeating job keep their worker.',
  skippedTitle: {
    one: '{count} job stays as it is',
    other: '{count} jobs stay as they are',
  },
  stopped: 'Stopped early: the connection or the server failed. The jobs listed below did not change.',
  tailFollowGive: {
    one: '{count} of these is the last booked visit of a repeating job. Any visits booked after it will also go to {name}.',
    other:
      '{count} of these are the last booked visit of a repeating job. Any visits booked after them will also go to {name}.',
  },
  tailFollowUnassign: {
    one: '{count} of these is the last booked visit of a repeating job. Any visits booked after it will also be unassigned.',
    other:
      '{count} of these are the last booked visit of a repeating job. Any visits booked after them will also be unassigned.',
  },
  tailUndo: {
    one: '{count} of these is the last booked visit of a repeating job. Check who is on any visits booked after it.',
    other:
      '{count} of these are the last booked visit of a repeating job. Check who is on any visits booked after them.',
  },
  tailUnknown:
    'Could not check which later visits of repeating jobs will change too. Check them after saving.',
  takeOffSub: 'They come off as the main worker or as the helper.',
  takeOffTitle: 'Take {name} off these jobs',
  title: 'Assign jobs',
  unassignedSub: 'No worker. Any helper comes off too.',
  undoAfter: 'You can undo this straight after.',
  undone: {
    one: '{count} job put back.',
    other: '{count} jobs put back.',
  },
  unknownResult: {
    one: 'Could not confirm {count} job. Check the run before trying again.',
    other: 'Could not confirm {count} jobs. Check the run before trying again.',
  },
  unknownState: 'Could not confirm who is on this job now. Check it before trying again.',
  updatedSince: 'This job was updated since you opened this. Close and try again.',
  which: 'Which',
  whichCount: '{selected} of {total} jobs ticked',
  whichFrom: '{name}’s jobs are ticked. Tick or untick any job.',
  whichNone: 'Tick the jobs you want to change.',
  whichTitle: 'Which jobs?',
  who: 'Who',
  whoTitle: {
    one: 'What should change on this job?',
    other: 'What should change on these {count} jobs?',
  },
};
