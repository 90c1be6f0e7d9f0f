import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { DataError, dataOf } from '@/core/net';
import { canWait } from '@/core/offline/canWait';
import { changeKeptList, readKeptList } from '@/core/offline/keptList';
import { files } from '@/platform/files';
import type { FilePath } from '@/platform/files/types';
import { noteJobPhotosChanged } from './changes';
import {
  compressForUpload,
  imagesOnTheirWay,
  isPhotoLimitError,
  LARGEST_BYTES,
  type PhotoAuthor,
  newPhotoRow,
  nextMoment,
  photoBucket,
  photoStoragePath,
  CALL_MS,
  storeImage,
} from './sending';
import type { PhotoTarget, QueuedPhoto } from './types';

// The unsent photos of all members who use this phone: a list, and a copy of each photo.

const KEY = 'PHOTO_RETRY_QUEUE';
const FOLDER = 'documents/photo-queue';
/** After so many refusals a photo waits until the user asks for another try. */
const MOST_ATTEMPTS = 8;

const readQueue = () => readKeptList<QueuedPhoto>(KEY);
const changeQueue = (change: (queue: QueuedPhoto[]) => QueuedPhoto[]) => changeKeptList(KEY, change);

/** Only the file's name counts, as an update of the app can move its folders. */
const copyOf = ({ localPath }: QueuedPhoto): FilePath => `${FOLDER}/${localPath.split('/').at(-1)}`;

function targetOf({ jobId, invoiceId }: QueuedPhoto): PhotoTarget | null {
  if (jobId) return { jobId };
  return invoiceId ? { invoiceId } : null;
}

const isOf = (userId: string | null, entry: QueuedPhoto) => !entry.userId || entry.userId === userId;

const isWaiting = ({ storagePath }: QueuedPhoto) => !storagePath || !imagesOnTheirWay.has(storagePath);

const messageOf = (error: unknown): string => (error as Partial<Error> | null)?.message || 'unknown';

/** Who added the photo, and why it isn't sent automatically. */
type Origin = Pick<QueuedPhoto, 'userId' | 'businessId' | 'stalled' | 'blockedReason'>;

/** Keeps a copy of a picture until it can be sent. Returns whether that was possible. */
export async function queuePhotoForRetry(
  target: PhotoTarget,
  uri: string,
  sharedWithClient: boolean,
  storagePath?: string,
  origin?: Origin,
): Promise<boolean> {
  const now = new Date(nextMoment());
  const filename = `${target.jobId ?? `inv-${target.invoiceId}`}_${now.getTime()}.jpg`;
  const localPath: FilePath = `${FOLDER}/${filename}`;
  try {
    await files.copy(uri, localPath);
    const entry: QueuedPhoto = {
      ...target,
      localPath,
      sharedWithClient,
      queuedAt: now.toISOString(),
      userId: getCachedUserId() ?? undefined,
      businessId: getCachedBusinessId() ?? undefined,
      storagePath,
      attempts: 0,
      ...origin,
    };
    await changeQueue((queue) => [...queue, entry]);
    if (isWaiting(entry)) logger.logEvent('photo_queued_for_retry', { ...target, filename });
    return true;
  } catch (error) {
    console.warn('A photo could not be kept for later:', error);
    logger.logEvent('photo_queue_failed', { ...target, message: messageOf(error).slice(0, 80) });
    files.remove(localPath).catch(() => {});
    return false;
  }
}

/** Call when the first upload of a queued photo has failed. Adds `marks` to its entry in the queue. */
export const leaveForRetry = (storagePath: string, marks?: Origin): Promise<void> =>
  changeQueue((queue) =>
    queue.map((entry) => {
      if (entry.storagePath !== storagePath) return entry;
      const filename = entry.localPath.split('/').at(-1);
      logger.logEvent('photo_queued_for_retry', { ...targetOf(entry), filename });
      return { ...entry, ...marks };
    }),
  );

/** The signed-in member's photos that wait to be sent. With `jobId`, only those of this job. */
export async function getQueuedPhotos(jobId?: string): Promise<QueuedPhoto[]> {
  const queue = await readQueue().catch(() => []);
  const userId = getCachedUserId();
  return queue.filter(
    (entry) => isWaiting(entry) && (!userId || isOf(userId, entry)) && (!jobId || entry.jobId === jobId),
  );
}

/** The signed-in member's photos that haven't arrived, also those that are on their way. */
export const getUnsentPhotos = async (): Promise<QueuedPhoto[]> =>
  (await readQueue()).filter((entry) => isOf(getCachedUserId(), entry));

export async function getQueuedPhotosFor(target: PhotoTarget): Promise<QueuedPhoto[]> {
  if (target.jobId) return getQueuedPhotos(target.jobId);
  return (await getQueuedPhotos()).filter(({ jobId, invoiceId }) => !jobId && invoiceId === target.invoiceId);
}

/** Call when the backend has given another id to a job that was booked on this phone. */
export async function remapQueuedPhotoJobId(localId: string, serverId: string): Promise<void> {
  if (localId === serverId) return;
  await changeQueue((queue) => {
    if (!queue.some(({ jobId }) => jobId === localId)) return queue;
    // The image's path contains the job's id, so it is uploaded again.
    const fresh = { attempts: 0, stalled: false, storagePath: undefined, blockedReason: undefined };
    return queue.map((entry) => (entry.jobId === localId ? { ...entry, ...fresh, jobId: serverId } : entry));
  });
}

/**
 * Call this when a photo was uploaded or deleted. A deleted photo is still queued if the answer to its upload got lost.
 * The queue would then upload it again.
 */
export async function forgetQueuedPhoto(storagePath: string): Promise<void> {
  let forgotten: QueuedPhoto[] = [];
  await changeQueue((queue) => {
    forgotten = queue.filter((entry) => entry.storagePath === storagePath);
    return forgotten.length ? queue.filter((entry) => !forgotten.includes(entry)) : queue;
  });
  await Promise.all(forgotten.map((entry) => files.remove(copyOf(entry))));
}

let isDraining = false;

/**
 * Sends the signed-in member's waiting photos; with `force` also the stalled ones. Returns how many arrived. Does
 * nothing while another call is running.
 */
export async function retryPendingPhotos(force = false): Promise<number> {
  if (isDraining) return 0;
  isDraining = true;
  const arrived = new Set<string>();
  try {
    await drain(force, arrived);
  } catch (error) {
    console.warn('The photos that wait could not be read or noted:', error);
  } finally {
    isDraining = false;
  }
  return arrived.size;
}

async function drain(force: boolean, arrived: Set<string>): Promise<void> {
  const queue = await readQueue();
  const userId = getCachedUserId();
  const businessId = getCachedBusinessId();
  if (!userId || !businessId) return;
  const taken = queue.filter((entry) => isWaiting(entry) && isOf(userId, entry) && (force || !entry.stalled));
  if (!taken.length) return;
  logger.logEvent('photo_retry_drain_start', { queued: taken.length });

  /** The new entry of each photo that was tried; null if the photo is done. */
  const left = new Map<string, QueuedPhoto | null>();
  for (const entry of taken) {
    const { localPath } = entry;
    const attempts = (force && entry.stalled ? 0 : entry.attempts) + 1;
    try {
      const outcome = await send(entry, { userId, businessId });
      if (outcome === 'arrived') arrived.add(localPath);
      left.set(localPath, outcome === 'too early' ? { ...entry, stalled: false } : null);
    } catch (error) {
      // If the member has signed out meanwhile, the refusal isn't about the photo.
      if (getCachedUserId() !== userId) break;
      left.set(localPath, { ...entry, ...afterFailure(entry, attempts, error) });
    }
    if (getCachedUserId() !== userId) break;
  }

  await changeQueue((stored) =>
    stored.flatMap((entry) => {
      const rest = left.get(entry.localPath);
      if (rest === null) return [];
      // If the entry got its job's new id meanwhile, it stays as it is.
      const isSame = rest?.jobId === entry.jobId && rest?.invoiceId === entry.invoiceId;
      return rest && isSame ? rest : entry;
    }),
  );
  const sent = taken.filter(({ localPath }) => arrived.has(localPath));
  for (const jobId of new Set(sent.map((entry) => entry.jobId))) noteJobPhotosChanged(jobId);
}

/** "too early": the job or invoice isn't on the backend. "gone": there is no copy left. */
async function send(entry: QueuedPhoto, member: PhotoAuthor): Promise<'arrived' | 'too early' | 'gone'> {
  const copy = copyOf(entry);
  const size = await files.size(copy);
  if (!size) return 'gone';

  const target = targetOf(entry);
  if (!target) throw new Error('queued photo has no job or invoice');
  const { businessId = member.businessId, userId = member.userId, queuedAt, sharedWithClient } = entry;
  const uri = await sendableUri(await files.addressOf(copy), size);
  const path = entry.storagePath ?? photoStoragePath(businessId, target, Date.parse(queuedAt) || Date.now());

  async function finish(data?: object): Promise<'arrived'> {
    await files.remove(copy).catch(() => {});
    logger.logEvent('photo_retry_success', { ...target, ...data });
    return 'arrived';
  }

  const rows = () => getClient().from('job_photos');
  // The answer to an earlier try may have got lost.
  if (await dataOf(rows().select('id').eq('storage_path', path).maybeSingle(), CALL_MS)) {
    return finish({ via: 'prior_insert' });
  }
  await storeImage(path, await files.bytesAt(uri), { overwrite: true });
  try {
    await dataOf(rows().insert(newPhotoRow(target, { businessId, userId }, path, sharedWithClient)), CALL_MS);
  } catch (error) {
    if (!(error instanceof DataError && error.code === '23503')) throw error;
    await photoBucket()
      .remove([path])
      .catch(() => {});
    return 'too early';
  }
  return finish();
}

async function sendableUri(uri: string, size: number): Promise<string> {
  if (size <= LARGEST_BYTES) return uri;
  const smaller = await compressForUpload(uri, size);
  if (!smaller || smaller.bytes > LARGEST_BYTES) {
    throw new Error(`over 5MB cap after compression attempt (${size} bytes)`);
  }
  logger.logEvent('photo_compressed', { from: size, to: smaller.bytes, via: 'retry_drain' });
  return smaller.uri;
}

function afterFailure(entry: QueuedPhoto, attempts: number, error: unknown): Partial<QueuedPhoto> {
  const owner = targetOf(entry) ?? { jobId: 'none' };
  const message = messageOf(error);
  logger.logEvent('photo_retry_failed', { ...owner, attempt: attempts, error: message });
  if (isPhotoLimitError(error)) {
    logger.logEvent('photo_retry_blocked_limit', { ...owner, attempts });
    return { attempts, stalled: true, blockedReason: 'photo_limit' };
  }
  const isDenied = (error as Partial<DataError>).code === '42501' || /row-level security/i.test(message);
  // A failure that isn't about the photo doesn't count as an attempt: it may last for hours, and each change of the
  // signal starts another try.
  if (!isDenied && canWait(error))
    return { attempts: attempts - 1, stalled: false, blockedReason: undefined };
  const stalled = isDenied || attempts >= MOST_ATTEMPTS;
  if (stalled) {
    const reason = isDenied ? 'denied' : 'max_attempts';
    logger.logEvent('photo_retry_stalled', { ...owner, attempts, reason, error: message });
  }
  return { attempts, stalled, blockedReason: undefined };
}
