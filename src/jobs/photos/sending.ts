import { getClient } from '@/core/backend/state';
import { IMAGE_START_BYTES, imageTypeOf } from '@/core/imageType';
import { withTimeout } from '@/core/net';
import { files } from '@/platform/files';
import { pictures } from '@/platform/pictures';
import type { PhotoTarget } from './types';

// What the first upload of a photo and the later tries share.

export const LARGEST_BYTES = 5 * 1024 * 1024;
export const CALL_MS = 15_000;
const IMAGE_MS = 60_000;
const MAX_WIDTH = 1920;
const QUALITY = 0.7;

export const photoBucket = () => getClient().storage.from('job-photos');

/**
 * The storage paths of photos whose first upload is running. Their copies are already in the retry queue, in case the
 * app is killed meanwhile.
 */
export const imagesOnTheirWay = new Set<string>();

let latestMoment = 0;

/** The present time, but never the same twice: it names the photos, and several may be added at once. */
export const nextMoment = (): number => (latestMoment = Math.max(Date.now(), latestMoment + 1));

/** `time` is in milliseconds. */
export function photoStoragePath(businessId: string, target: PhotoTarget, time: number): string {
  const folder = target.jobId ?? `invoice/${target.invoiceId}`;
  return `${businessId}/${folder}/${time}.jpg`;
}

/** Whether the invoice already shows as many photos as it can. */
export function isPhotoLimitError(error: unknown): boolean {
  const message = (error as Partial<Error> | null)?.message;
  return typeof message === 'string' && /invoice_photo_limit_reached/i.test(message);
}

/**
 * Whether a picture has the format of iPhones, which most browsers can't show. On the web, pickers don't convert it.
 */
export async function isHeicAt(uri: string): Promise<boolean> {
  const start = await files.startAt(uri, IMAGE_START_BYTES).catch(() => []);
  return imageTypeOf(String.fromCharCode(...start)) === 'image/heic';
}

/** Makes a smaller copy of a picture that has this many bytes. Returns null if that isn't possible. */
export async function compressForUpload(
  uri: string,
  bytes: number,
): Promise<{ uri: string; bytes: number } | null> {
  try {
    const smaller = await pictures.toJpeg(uri, { maxWidth: MAX_WIDTH, quality: QUALITY });
    const size = await files.sizeAt(smaller);
    return size && size < bytes ? { uri: smaller, bytes: size } : null;
  } catch {
    return null;
  }
}

export interface PhotoAuthor {
  userId: string;
  businessId: string;
}

export const newPhotoRow = (
  { jobId, invoiceId }: PhotoTarget,
  { userId, businessId }: PhotoAuthor,
  storagePath: string,
  shared: boolean,
) => ({
  job_id: jobId,
  invoice_id: invoiceId,
  business_id: businessId,
  uploaded_by: userId,
  storage_path: storagePath,
  shared_with_client: shared,
});

export async function storeImage(
  path: string,
  image: Uint8Array<ArrayBuffer>,
  { overwrite }: { overwrite: boolean },
): Promise<void> {
  const options = { contentType: 'image/jpeg', upsert: overwrite };
  const { error } = await withTimeout(photoBucket().upload(path, image, options), IMAGE_MS);
  if (error) throw error;
}
