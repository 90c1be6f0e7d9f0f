export const bush = {
  addressAreaPlaceholder: 'Address / Area',
  areYouSure: 'Are you sure?',
  bookingQueued: 'Booking queued. This note will clear when the job syncs.',
  convertNamed: 'Turn into a job: {name}',
  deleteAfterSaveFailed:
    'The job WAS booked, but this note could not be removed. Retry the saved booking to clear it; do not book it again.',
  deleteNamed: 'Delete note: {name}',
  deleteNote: 'Delete Note',
  enterName: 'Please enter a name.',
  jobDetailsPlaceholder: 'Job Details / Price',
  loadFailed: "Couldn't load notes. Try opening Offline notes again.",
  namePhonePlaceholder: 'Name / Phone',
  noNotesYet: 'No notes yet.',
  noteAddress: 'Note address: {address}',
  offlineModeSaveSync:
    "You're offline. Notes save on this phone. Turn them into jobs when you're back online.",
  saveFailed: "Note wasn't saved. Your text is still here; try again.",
  stillOffline: 'Still Offline',
  stillOfflineBody: 'Get back to reception to convert this into a real job.',
  tapArrowConvert: 'Notes stay on this phone. Tap the arrow to turn one into a job.',
  title: 'Offline notes',
};
