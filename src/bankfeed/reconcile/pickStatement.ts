import { decodeText } from '@/clients/import/decodeText';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { canPickDocuments, pickDocument } from '@/platform/documents';
import { files } from '@/platform/files';
import { pictures } from '@/platform/pictures';
import { reconcileMessage } from './messages';
import {
  CSV_MAX_BYTES,
  type FileKind,
  FILE_MAX_BASE64_CHARS,
  FILE_MAX_BYTES,
  kindFromBase64Head,
  kindOf,
  photoResize,
  statementFileAllowed,
} from './statementFiles';

/** The file as the server takes it: a CSV as text, a PDF or photo in Base64. */
export type Statement = { csvText: string } | { fileBase64: string };

export type StatementSource = 'file' | 'camera' | 'gallery';

/** The statement can't be picked or sent. The error's message is for the user. */
export class StatementRefused extends Error {}

const refuse = (key: TextKey): never => {
  throw new StatementRefused(t(key));
};

const JPEG_QUALITY = 0.8;
/** Enough to tell a file's type. */
const START_BYTES = 12;

interface Picked {
  uri: string;
  name?: string;
  mimeType?: string;
  /** In bytes. */
  size?: number;
  /** Of a photo, in pixels. */
  width?: number;
  height?: number;
}

interface Options {
  csvOnly: boolean;
  /** Called once a file is picked. Returns false if the file isn't needed any more. */
  onPicked: () => boolean;
}

/** Null if there is no file to send. Deletes the copy that a picker made for the app. */
export async function pickStatement(
  source: StatementSource,
  { csvOnly, onPicked }: Options,
): Promise<Statement | null> {
  const isFile = source === 'file';
  const picked = await (isFile ? pickFile() : pickPhoto(source));
  if (!picked) return null;
  try {
    if (!onPicked()) return null;
    return await (isFile ? readFile(picked, csvOnly) : readPhoto(picked));
  } finally {
    await removeCopy(picked.uri);
  }
}

async function removeCopy(uri: string): Promise<void> {
  try {
    await files.removeCopyAt(uri);
  } catch (error) {
    logger.logEvent('reconcile_cache_cleanup_failed', { error: messageOf(error) });
  }
}

const pickFile = async (): Promise<Picked | null> =>
  canPickDocuments() ? pickDocument() : refuse('invoices.reconcileNoFilePicker');

async function pickPhoto(source: 'camera' | 'gallery'): Promise<Picked | null> {
  const { granted } = await pictures[source].askPermission();
  if (!granted) {
    refuse(source === 'camera' ? 'jobCard.cameraPermissionBody' : 'jobCard.galleryPermissionBody');
  }
  // Phones without a camera fail here.
  return pictures[source].pick({ quality: 1 }).catch(() => refuse('clients.importCameraUnavailable'));
}

async function readFile(file: Picked, csvOnly: boolean): Promise<Statement> {
  const kind = await kindOfFile(file);
  if (!statementFileAllowed(csvOnly, kind)) refuse('phase7.csvOnlyExplanation');
  if (kind === 'pdf') return readBinary(file);
  // The width and height of an image that was picked as a file are unknown, so it becomes a JPEG without shrinking.
  if (kind === 'image') return readPhoto(file);

  if (file.size && file.size > CSV_MAX_BYTES) refuse('invoices.reconcileFileTooBig');
  const bytes = await files.bytesAt(file.uri);
  if (String.fromCharCode(...bytes.subarray(0, 4)) === '%PDF') {
    return csvOnly ? refuse('phase7.csvOnlyExplanation') : readBinary(file);
  }
  const csvText = decodeText(bytes);
  if (csvText === null) throw new StatementRefused(reconcileMessage('reconcile_unreadable'));
  if (csvText.length > CSV_MAX_BYTES) refuse('invoices.reconcileFileTooBig');
  return { csvText };
}

async function kindOfFile(file: Picked): Promise<FileKind> {
  const kind = kindOf(file);
  if (kind !== 'unknown') return kind;
  const start = await files.startAt(file.uri, START_BYTES).catch(() => []);
  const found = kindFromBase64Head(btoa(String.fromCharCode(...start)));
  if (!found) return 'csv';
  return found === 'pdf' ? 'pdf' : 'image';
}

async function readBinary({ uri, size }: Picked): Promise<Statement> {
  if (size && size > FILE_MAX_BYTES) refuse('invoices.reconcileFileTooBig');
  return sendable(await files.base64At(uri));
}

function sendable(fileBase64: string): Statement {
  if (fileBase64.length > FILE_MAX_BASE64_CHARS) refuse('invoices.reconcileFileTooBig');
  return { fileBase64 };
}

async function readPhoto(photo: Picked): Promise<Statement> {
  const jpeg = await asJpeg(photo);
  if (jpeg) return sendable(jpeg);
  const original = await readBinary(photo);
  const start = 'fileBase64' in original ? kindFromBase64Head(original.fileBase64) : null;
  return start === 'jpeg' || start === 'png' ? original : refuse('invoices.reconcilePhotoFormat');
}

/**
 * The photo as a JPEG. Empty where the phone can't convert it: the original is sent then, if the server can read it.
 */
async function asJpeg({ uri, width, height }: Picked): Promise<string> {
  const target = photoResize(width, height);
  const box = target && ('width' in target ? { maxWidth: target.width } : { maxHeight: target.height });
  try {
    const copy = await pictures.toJpeg(uri, { ...box, quality: JPEG_QUALITY });
    try {
      return await files.base64At(copy);
    } finally {
      if (copy !== uri) await removeCopy(copy);
    }
  } catch {
    return '';
  }
}
