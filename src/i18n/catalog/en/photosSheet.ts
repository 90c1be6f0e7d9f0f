export const photosSheet = {
  blockedByLimit: {
    one: '{count} photo is waiting: an invoice shows {limit} at most.',
    other: '{count} photos are waiting: an invoice shows {limit} at most.',
  },
  invoiceNoneShared: {
    one: '{count} photo on this invoice, hidden from your client',
    other: '{count} photos on this invoice, all hidden from your client',
  },
  jobAdded: 'Photo added to the job.',
  jobNoneYet: 'No photos on this job yet.',
  jobSubtitle: 'You choose which ones your client sees on the invoice.',
  jobTitle: 'Photos',
  jobWillShow: {
    one: "{count} photo will show on this job's invoice{cappedNote}",
    other: "{count} photos will show on this job's invoice{cappedNote}",
  },
};
