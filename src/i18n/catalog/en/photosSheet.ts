export const photosSheet = {
  jobNoneYet: 'No photos on this job yet.',
  jobTitle: 'Photos',
};
