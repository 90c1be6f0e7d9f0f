import type { TextKey } from '@/i18n/messages';
import { pickDocument } from '@/platform/documents';
import { CONTRACT_PDF_MAX_BYTES, cutToLength } from '../store';

const TYPE = 'application/pdf';
const ENDING = /\.pdf$/i;
export const MOST_TITLE_LETTERS = 120;

export interface PickedPdf {
  uri: string;
  name: string;
}

/** The picked PDF, null if there is none, or the text key of why it can't be used. */
export async function pickPdf(): Promise<PickedPdf | TextKey | null> {
  try {
    const file = await pickDocument(TYPE);
    if (!file) return null;
    const { uri, name, mimeType, size = 0 } = file;
    if (mimeType !== TYPE && !ENDING.test(name)) return 'contracts.errNotPdf';
    if (size > CONTRACT_PDF_MAX_BYTES) return 'contracts.errPdfTooLarge';
    return { uri, name: name || 'contract.pdf' };
  } catch {
    return 'contracts.errPickFailed';
  }
}

/** The contract's title, unless the form already has one. */
export const titleOfPdf = ({ name }: PickedPdf): string =>
  cutToLength(name.replace(ENDING, ''), MOST_TITLE_LETTERS);

export function bytesOfBase64(base64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}
