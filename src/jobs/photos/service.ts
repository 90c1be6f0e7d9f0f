import type { JobPhoto, PhotoTarget } from './types';

const notBuilt = (): never => {
  throw new Error('Photos are not built yet');
};

export type UploadOutcome = 'uploaded' | 'queued' | 'photo_limit' | 'failed';

export async function uploadPhotoDetailed(
  _target: PhotoTarget,
  _uri: string,
  _shared = false,
): Promise<{ photo: JobPhoto | null; outcome: UploadOutcome }> {
  return notBuilt();
}
export const uploadPhoto = async (target: PhotoTarget, uri: string, shared?: boolean) =>
  (await uploadPhotoDetailed(target, uri, shared)).photo;
export const uploadJobPhoto = (jobId: string, uri: string, shared?: boolean): Promise<JobPhoto | null> =>
  uploadPhoto({ jobId }, uri, shared);

export async function fetchPhotosDetailed(
  _target: PhotoTarget,
): Promise<{ photos: JobPhoto[]; failed: boolean }> {
  return notBuilt();
}
export const fetchJobPhotosDetailed = (jobId: string) => fetchPhotosDetailed({ jobId });
export const fetchJobPhotos = async (jobId: string) => (await fetchJobPhotosDetailed(jobId)).photos;

export async function getJobPhotoCounts(_jobId: string): Promise<{ total: number; shared: number }> {
  return notBuilt();
}
export async function fetchInvoiceSharedPhotoCount(_invoiceId: string): Promise<number | null> {
  return notBuilt();
}
export async function fetchPhotoCountsForJobs(_jobIds: string[]): Promise<Record<string, number>> {
  return notBuilt();
}

export async function togglePhotoSharingDetailed(
  _photoId: string,
  _shared: boolean,
): Promise<'ok' | 'photo_limit' | 'failed'> {
  return notBuilt();
}
export const togglePhotoSharing = async (photoId: string, shared: boolean) =>
  (await togglePhotoSharingDetailed(photoId, shared)) === 'ok';

export async function deleteJobPhoto(_photo: Pick<JobPhoto, 'id' | 'storage_path'>): Promise<boolean> {
  return notBuilt();
}
