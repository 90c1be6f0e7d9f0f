import { getClient } from './backend/state';
import { alertDialog } from './dialogs';
import { getCachedBusinessId } from './identity';
import { type ImageType, imageTypeOf } from './imageType';
import { logger } from './logging/logger';
import { abortAfter, messageOf, withTimeout } from './net';
import { t, type TextKey } from '@/i18n/messages';
import { files } from '@/platform/files';
import type { FilePath } from '@/platform/files/types';
import { pictures } from '@/platform/pictures';
import { shareFile } from '@/platform/share';

const LARGEST_BYTES = 10 * 1024 * 1024;
const MAX_WIDTH = 2000;
const QUALITY = 0.8;
const UPLOAD_MS = 60_000;
const LINK_SECONDS = 3600;
const TEXT_MS = 15_000;
const MOST_CHARACTERS = 60_000;
const DOWNLOAD_MS = 30_000;

const receiptBucket = () => getClient().storage.from('expense-receipts');

const EXTENSIONS: Record<ImageType, string> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/heic': 'heic',
};

/** The image types from which the backend can read a receipt's details. */
export const EXTRACTABLE_RECEIPT_TYPES: readonly string[] = [
  'image/jpeg',
  'image/png',
  'image/webp',
  'image/gif',
] satisfies ImageType[];

export function sniffReceiptImageType(base64: string): ImageType | null {
  try {
    return imageTypeOf(atob(base64.slice(0, 24)));
  } catch {
    return null;
  }
}

/** A smaller copy of a photo as JPEG, or the photo itself when none can be made. */
export async function normalizeReceiptImage(uri: string): Promise<string> {
  try {
    return await pictures.toJpeg(uri, { maxWidth: MAX_WIDTH, quality: QUALITY });
  } catch (error) {
    logger.logEvent('receipt_normalize_failed', { error: messageOf(error) });
    return uri;
  }
}

async function refuse(titleKey: TextKey, message: string): Promise<null> {
  await alertDialog({ title: t(titleKey), message });
  return null;
}

/** Null if the file can't be read or is too large. Only the second shows a message. */
export async function readReceiptAsBase64(uri: string): Promise<string | null> {
  try {
    const bytes = await files.sizeAt(uri);
    if (bytes === null) return null;
    if (bytes <= LARGEST_BYTES) return await files.base64At(uri);
  } catch {
    return null;
  }
  return refuse('jobCard.photoTooLargeTitle', t('expenses.receiptTooLargeSimple'));
}

/**
 * Uploads a photo and returns its path in the bucket. If it returns null, save a photo from the camera to the gallery:
 * that photo may exist only in the app's cache.
 */
export async function uploadReceiptPhoto(uri: string): Promise<string | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) return refuse('common.error', t('common.notAuthenticated'));
  const startedAt = Date.now();
  try {
    const bytes = await files.sizeAt(uri);
    if (bytes === null) return await refuse('jobCard.photoNotFoundTitle', t('expenses.receiptNotFoundBody'));
    if (bytes > LARGEST_BYTES) {
      const size = (bytes / 1024 / 1024).toFixed(1);
      return await refuse('jobCard.photoTooLargeTitle', t('expenses.receiptTooLargeBody', { size }));
    }
    const image = await files.bytesAt(uri);
    const contentType = imageTypeOf(String.fromCharCode(...image.subarray(0, 18))) ?? 'image/jpeg';
    const path = `${businessId}/receipts/${startedAt}.${EXTENSIONS[contentType]}`;
    const upload = receiptBucket().upload(path, image, { contentType, upsert: false });
    const { error } = await withTimeout(upload, UPLOAD_MS);
    if (error) throw error;
    logger.logEvent('receipt_photo_uploaded', { path, type: contentType });
    return path;
  } catch (error) {
    logger.logError('uploadReceiptPhoto error', (error as Partial<Error> | null)?.stack, messageOf(error));
    return null;
  }
}

/** A link that is valid for an hour; null if none can be made. */
export async function getReceiptSignedUrl(path: string): Promise<string | null> {
  try {
    return (await receiptBucket().createSignedUrl(path, LINK_SECONDS)).data?.signedUrl ?? null;
  } catch {
    return null;
  }
}

type ReceiptKind = 'pdf' | 'heic' | 'text' | 'image';

const withoutQuery = (path: string): string => path.split('?', 1)[0]!;

export function receiptKind(path: string): ReceiptKind {
  const file = withoutQuery(path);
  if (/\.pdf$/i.test(file)) return 'pdf';
  if (/\.hei[cf]$/i.test(file)) return 'heic';
  return /\.(txt|html?)$/i.test(file) ? 'text' : 'image';
}

export type OpenedReceipt =
  | { kind: 'image'; link: string }
  /** Comes from outside, and is often the source of a web page: show it as plain text only. */
  | { kind: 'text'; text: string }
  /** The phone's share sheet has opened with the receipt, or the browser has downloaded the receipt. */
  | { kind: 'shared' };

const PDF = { mimeType: 'application/pdf', uti: 'com.adobe.pdf' };
const HEIC = { mimeType: 'image/heic', uti: 'public.heic' };

/** Null when it can't be opened. */
export async function openReceipt(
  path: string,
  findLink = getReceiptSignedUrl,
): Promise<OpenedReceipt | null> {
  const kind = receiptKind(path);
  try {
    const link = await findLink(path);
    if (!link) return null;
    if (kind === 'image') return { kind, link };
    if (kind === 'text') return { kind, text: await readText(link) };
    const name = withoutQuery(path).split('/').at(-1) || `receipt.${kind}`;
    const copy: FilePath = `cache/${name}`;
    await withTimeout(files.copy(link, copy), DOWNLOAD_MS);
    const type = kind === 'pdf' ? PDF : HEIC;
    return (await shareFile(copy, { title: name, ...type })) === 'shared' ? { kind: 'shared' } : null;
  } catch (error) {
    logger.logEvent('receipt_open_failed', { kind, error: messageOf(error) });
    return null;
  }
}

async function readText(link: string): Promise<string> {
  const limit = abortAfter(TEXT_MS);
  try {
    const answer = await fetch(link, { signal: limit.signal });
    if (!answer.ok) throw new Error(`The receipt was answered with status ${answer.status}`);
    return (await answer.text()).slice(0, MOST_CHARACTERS);
  } finally {
    limit.clear();
  }
}

/** Never throws: if the file stays, nobody sees it. */
export async function deleteReceiptPhoto(path: string): Promise<void> {
  try {
    const { error } = await receiptBucket().remove([path]);
    if (error) throw error;
  } catch (error) {
    console.warn('A receipt was deleted, but its file stayed:', error);
  }
}
