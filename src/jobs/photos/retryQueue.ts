import type { PhotoTarget, QueuedPhoto } from './types';

// No photo is kept for a later try yet, so there is none to send or to rename.

export const getQueuedPhotos = async (_jobId?: string): Promise<QueuedPhoto[]> => [];

export const getQueuedPhotosFor = async (_target: PhotoTarget): Promise<QueuedPhoto[]> => [];

/** Answers how many photos arrived. */
export const retryPendingPhotos = async (_force = false): Promise<number> => 0;

export async function remapQueuedPhotoJobId(_localId: string, _serverId: string): Promise<void> {}
