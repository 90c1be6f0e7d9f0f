import { alertDialog, confirmDialog, toast, toastError } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId, isOwner } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { dataAndCountOf, dataOf, isNetReachable } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { files } from '@/platform/files';
import { network } from '@/platform/network';
import { noteJobPhotosChanged } from './changes';
import { countJobPhotos } from './photoCounts';
import { forgetQueuedPhoto, leaveForRetry, queuePhotoForRetry } from './retryQueue';
import {
  compressForUpload,
  imagesOnTheirWay,
  isHeicAt,
  isPhotoLimitError,
  LARGEST_BYTES,
  newPhotoRow,
  nextMoment,
  photoBucket,
  photoStoragePath,
  CALL_MS,
  storeImage,
} from './sending';
import { INVOICE_PHOTO_LIMIT, type JobPhoto, type PhotoTarget } from './types';

const COMPRESS_ABOVE_BYTES = 1024 * 1024;
const LINK_SECONDS = 3600;

const photoRows = () => getClient().from('job_photos');

interface Upload {
  photo: JobPhoto | null;
  /** "queued" and "photo_limit": kept on the phone for a later try. "failed": the picture is kept nowhere. */
  outcome: 'uploaded' | 'queued' | 'photo_limit' | 'failed';
}

/** Uploads a picture. If that fails, keeps the picture on the phone if possible, and tells the user. */
export async function uploadPhotoDetailed(target: PhotoTarget, uri: string, shared = false): Promise<Upload> {
  const userId = getCachedUserId();
  const businessId = getCachedBusinessId();
  if (!userId || !businessId) return refuse('common.error', t('common.notAuthenticated'));

  const origin = { userId, businessId };
  let picture = uri;
  let path = '';
  let isKept = false;
  try {
    let bytes = await files.sizeAt(uri);
    if (bytes === null) return await refuse('jobCard.photoNotFoundTitle', t('jobCard.photoNotFoundBody'));
    const isHeic = await isHeicAt(uri);
    const smaller =
      isHeic || bytes > COMPRESS_ABOVE_BYTES ? await compressForUpload(uri, isHeic ? Infinity : bytes) : null;
    if (isHeic && !smaller) return await refuse('common.error', t('invoices.reconcilePhotoFormat'));
    if (smaller) {
      logger.logEvent('photo_compressed', { from: bytes, to: smaller.bytes });
      picture = smaller.uri;
      bytes = smaller.bytes;
    }
    if (bytes > LARGEST_BYTES) {
      const size = (bytes / 1024 / 1024).toFixed(1);
      return await refuse('jobCard.photoTooLargeTitle', t('jobCard.photoTooLargeBody', { size }));
    }
    const image = await files.bytesAt(picture);
    path = photoStoragePath(businessId, target, nextMoment());
    imagesOnTheirWay.add(path);
    isKept = await queuePhotoForRetry(target, picture, shared, path, origin);
    await storeImage(path, image, { overwrite: false });
    const row = newPhotoRow(target, origin, path, shared);
    const photo = await dataOf(photoRows().insert(row).select().single(), CALL_MS);
    // If this fails, the next retry finds the photo on the backend, and removes the copy.
    await forgetQueuedPhoto(path).catch(() => {});
    return { photo, outcome: 'uploaded' };
  } catch (error) {
    const { stack, message } = error as Error;
    logger.logError('uploadJobPhoto error', stack, message);
    const isLimit = isPhotoLimitError(error);
    const marks = { ...origin, ...(isLimit && ({ stalled: true, blockedReason: 'photo_limit' } as const)) };
    const keep = (file: string) => queuePhotoForRetry(target, file, shared, path || undefined, marks);
    if (isKept) await leaveForRetry(path, marks).catch(() => {});
    else isKept = (await keep(picture)) || (picture !== uri && (await keep(uri)));
    return { photo: null, outcome: tellFailed(isKept, isLimit) };
  } finally {
    imagesOnTheirWay.delete(path);
    noteJobPhotosChanged(target.jobId);
  }
}

async function refuse(titleKey: TextKey, message: string): Promise<Upload> {
  await alertDialog({ title: t(titleKey), message });
  return { photo: null, outcome: 'failed' };
}

function tellFailed(isKept: boolean, isLimit: boolean): Upload['outcome'] {
  if (!isKept) {
    toastError(t('jobCard.uploadFailedNotSaved'));
    return 'failed';
  }
  toast(
    isLimit
      ? t('invoicePhotos.limitReachedKept', { limit: INVOICE_PHOTO_LIMIT })
      : t('jobCard.uploadFailedRetry'),
  );
  return isLimit ? 'photo_limit' : 'queued';
}

export const uploadPhoto = async (
  target: PhotoTarget,
  uri: string,
  shared?: boolean,
): Promise<JobPhoto | null> => (await uploadPhotoDetailed(target, uri, shared)).photo;

export const uploadJobPhoto = (jobId: string, uri: string, shared?: boolean): Promise<JobPhoto | null> =>
  uploadPhoto({ jobId }, uri, shared);

interface Listing {
  /** The oldest first. */
  photos: JobPhoto[];
  failed: boolean;
}

export async function fetchPhotosDetailed({ jobId, invoiceId }: PhotoTarget): Promise<Listing> {
  try {
    const ofTarget = jobId
      ? photoRows().select().eq('job_id', jobId)
      : photoRows().select().eq('invoice_id', invoiceId!);
    const rows = await dataOf(ofTarget.order('created_at'));
    const photos = await Promise.all(rows.map((row) => withLink(row).catch(() => null)));
    return { photos: photos.filter((photo) => photo !== null), failed: false };
  } catch (error) {
    await logFetchFailure(error);
    return { photos: [], failed: true };
  }
}

async function logFetchFailure(error: unknown): Promise<void> {
  if (!isNetReachable(await network.read())) return;
  logger.logEvent('job_photos_fetch_fail', { error: (error as Error).message || 'unknown' });
}

/** For a job's card; null when it can't be read. */
export const fetchJobPhotoCount = (jobId: string): Promise<number | null> =>
  countJobPhotos(jobId).catch((error) => logFetchFailure(error).then(() => null));

async function withLink(photo: JobPhoto): Promise<JobPhoto> {
  const { data } = await photoBucket().createSignedUrl(photo.storage_path, LINK_SECONDS);
  return { ...photo, signedUrl: data?.signedUrl ?? null };
}

export const fetchJobPhotosDetailed = (jobId: string): Promise<Listing> => fetchPhotosDetailed({ jobId });

export const fetchJobPhotos = async (jobId: string): Promise<JobPhoto[]> =>
  (await fetchJobPhotosDetailed(jobId)).photos;

/** Zeros when they can't be read. */
export async function getJobPhotoCounts(jobId: string): Promise<{ total: number; shared: number }> {
  try {
    const rows = await dataOf(photoRows().select('shared_with_client').eq('job_id', jobId));
    return { total: rows.length, shared: rows.filter((row) => row.shared_with_client).length };
  } catch {
    return { total: 0, shared: 0 };
  }
}

/** How many photos count towards an invoice's limit: the shared ones of the invoice and its jobs. Null when unknown. */
export async function fetchInvoiceSharedPhotoCount(invoiceId: string): Promise<number | null> {
  const shared = () =>
    photoRows().select('id', { count: 'exact', head: true }).eq('shared_with_client', true);
  try {
    // Extra work that was added to this invoice has no `invoice_id` of its own.
    const isMoreWork = `invoice_id.is.null,bill_to_invoice_id.eq.${invoiceId},archived.is.false`;
    const isOnIt = `invoice_id.eq.${invoiceId},and(${isMoreWork})`;
    const jobs = await dataOf(getClient().from('jobs').select('id').or(isOnIt), CALL_MS);
    const ids = jobs.map(({ id }) => id);
    const counts = await Promise.all([
      dataAndCountOf(shared().eq('invoice_id', invoiceId), CALL_MS),
      ids.length ? dataAndCountOf(shared().in('job_id', ids), CALL_MS) : { count: 0 },
    ]);
    return counts[0].count + counts[1].count;
  } catch {
    return null;
  }
}

/** By job id. Jobs without photos are missing. */
export async function fetchPhotoCountsForJobs(jobIds: string[]): Promise<Record<string, number>> {
  const counts: Record<string, number> = {};
  try {
    const found = await Promise.all(jobIds.map(async (id) => [id, await countJobPhotos(id)] as const));
    for (const [id, count] of found) if (count) counts[id] = count;
  } catch (error) {
    console.warn('The photos of the jobs could not be counted:', error);
  }
  return counts;
}

/** Shows a photo on the client's invoice, or hides it there. */
export async function togglePhotoSharingDetailed(
  photoId: string,
  shared: boolean,
): Promise<'ok' | 'photo_limit' | 'failed'> {
  try {
    const changed = await dataOf(
      photoRows()
        .update({ shared_with_client: shared })
        .eq('id', photoId)
        .eq('business_id', getCachedBusinessId() ?? '')
        .select('id'),
    );
    return changed.length ? 'ok' : 'failed';
  } catch (error) {
    return isPhotoLimitError(error) ? 'photo_limit' : 'failed';
  }
}

export const togglePhotoSharing = async (photoId: string, shared: boolean): Promise<boolean> =>
  (await togglePhotoSharingDetailed(photoId, shared)) === 'ok';

export const confirmPhotoDeletion = (): Promise<boolean> =>
  confirmDialog({
    title: t('alerts.deletePhoto'),
    message: t('alerts.cannotUndo'),
    confirmText: t('common.delete'),
    destructive: true,
  });

/** Returns whether the photo is gone. If not, the user has been told why. */
export async function deleteJobPhoto({
  id,
  storage_path,
}: Pick<JobPhoto, 'id' | 'storage_path'>): Promise<boolean> {
  const tell = (titleKey: TextKey, messageKey: TextKey) =>
    alertDialog({ title: t(titleKey), message: t(messageKey) });
  try {
    const deleted = await dataOf(photoRows().delete().eq('id', id).select('job_id'));
    noteJobPhotosChanged(deleted[0]?.job_id);
    // For the owner, no row means that the photo was already deleted.
    if (!deleted.length && !isOwner()) {
      await tell('jobCard.notAllowedTitle', 'jobCard.notAllowedDeletePhoto');
      return false;
    }
  } catch {
    await tell('common.error', 'jobCard.couldNotDeletePhoto');
    return false;
  }
  try {
    await forgetQueuedPhoto(storage_path);
    // Removed last: a refused deletion must leave the image.
    const { error } = await photoBucket().remove([storage_path]);
    if (error) throw error;
  } catch (error) {
    console.warn('A photo was deleted, but a copy of its image stayed:', error);
  }
  return true;
}
