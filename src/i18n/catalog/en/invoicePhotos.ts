export const invoicePhotos = {
  added: 'Added. Your client will see it next time they open the invoice.',
  atLimit: '{limit} photos is the max an invoice can show. Remove one to add another.',
  limitReachedKept:
    'This invoice already shows {limit} photos, so this one is kept on your phone and not shared. Hide one, then tap Retry.',
  loadFailed: "Photos didn't load — they may still be on this invoice.",
  noneYet: 'No photos on this invoice yet.',
  queuedOffline: "Saved on your phone — it'll upload when you're back online.",
  sheetSubtitle: 'They appear on the invoice your client already has — nothing is re-sent.',
  sheetTitle: 'Add Photos',
  uploadFailed: "That photo wasn't saved. Check your connection and try again.",
  waitingToUpload: {
    one: '{count} photo waiting to upload',
    other: '{count} photos waiting to upload',
  },
};
