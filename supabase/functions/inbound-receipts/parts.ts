import { Buffer } from 'node:buffer';
import type { GetReceivingEmailResponseSuccess, Resend } from 'resend';
import { readableType } from '../_shared/model.ts';
import { receiptFieldsIn } from '../_shared/receipts/fields.ts';
import { storableText } from '../_shared/storable.ts';
import { plainText } from './plainText.ts';

export type Mail = GetReceivingEmailResponseSuccess;

/** What may be a receipt of its own: the text of a mail, or a file that came with it. */
export interface Part {
  /** Stays the same if the mail is read again. */
  id: string;
  /** The file's name without its ending. */
  name?: string;
  type: string;
  extension: string;
  bytes: Buffer;
  /** Only for texts. All other parts can be read only by a model. */
  text?: string;
}

const EXTENSIONS: Record<string, string> = {
  'application/pdf': 'pdf',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/webp': 'webp',
};

export const MOST_FILES = 10;
/** The bucket takes no larger file. */
export const MOST_MEGABYTES = 10;
/** A smaller picture is a logo, no photo of a receipt. */
const LEAST_PICTURE_BYTES = 20 * 1024;
const MOST_CHARACTERS = 100_000;
const DOWNLOAD_MS = 10_000;

export interface Contents {
  parts: Part[];
  /** The names of the files that are too many, too large or of a type that nobody reads. */
  missed: string[];
}

/** The mail's text counts as a receipt if it names an amount, or if no file was taken. */
export async function contentsOf(mail: Mail, { emails }: Resend): Promise<Contents> {
  const { data: list, error } = await emails.receiving.attachments.list({ emailId: mail.id, limit: 100 });
  if (error) throw new Error(`The mail service gave no attachments: ${error.name}`);
  const offered = list.data.filter(
    ({ size, content_type, content_disposition }) =>
      !/signature|calendar|vcard/.test(content_type) &&
      !(content_disposition === 'inline' && content_type.startsWith('image/') && size < LEAST_PICTURE_BYTES),
  );
  const fitting = offered.filter(({ size }) => size <= MOST_MEGABYTES * 1024 * 1024).slice(0, MOST_FILES);
  const parts = (await Promise.all(fitting.map(downloaded))).filter((part) => part !== null);
  const missed = offered
    .filter(({ id }) => !parts.some((part) => part.id === id))
    .map(({ filename, content_type }) => filename || content_type);

  const texts = [mail.text ?? '', plainText(mail.html ?? '')];
  const priced = texts.find((text) => receiptFieldsIn(text, null).amount);
  if (priced || !parts.length) {
    parts.unshift(textPart('text', priced ?? texts.find((text) => text.trim()) ?? subjectOf(mail)));
  }
  return { parts, missed };
}

export const isPhoto = ({ type, bytes }: Part): boolean =>
  type.startsWith('image/') && bytes.length >= LEAST_PICTURE_BYTES;

/** A mail may have no subject, whatever the type says. */
export const subjectOf = ({ subject }: Mail): string =>
  (subject ?? '').trim().replace(/^(?:(?:fwd?|re): *)+/i, '');

type File = { id: string; filename?: string; content_type: string; download_url: string };

async function downloaded({ id, filename, content_type, download_url }: File): Promise<Part | null> {
  const response = await fetch(download_url, { signal: AbortSignal.timeout(DOWNLOAD_MS) });
  if (!response.ok) throw new Error(`The mail service answered ${response.status} for an attachment`);
  const bytes = Buffer.from(await response.arrayBuffer());
  if (/^text\/plain\b/.test(content_type)) return textPart(id, bytes.toString());
  if (/^text\/html\b/.test(content_type)) return textPart(id, plainText(bytes.toString()));
  const type = /^.{4}ftyp(?:hei|hev|mif1|msf1)/s.test(bytes.toString('latin1', 0, 12))
    ? 'image/heic'
    : readableType(bytes.toString('base64', 0, 768));
  const name = filename?.replace(/\.\w+$/, '');
  return type ? { id, name, type, extension: EXTENSIONS[type]!, bytes } : null;
}

/** HTML is stored as plain text, so nothing in it ever runs. */
function textPart(id: string, whole: string): Part {
  const text = storableText(whole.slice(0, MOST_CHARACTERS));
  return { id, type: 'text/plain', extension: 'txt', bytes: Buffer.from(text), text };
}
