import { t } from '@/i18n/messages';
import type { PickedDocument } from '@/platform/documents/types';
import { files } from '@/platform/files';
import { decodeText } from './decodeText';
import {
  type ImportSource,
  MAX_BASE64_LENGTH,
  MAX_FILE_BYTES,
  MAX_PDF_BYTES,
  newSourceId,
  requireVisualRoom,
  SourceRefused,
  textFits,
} from './limits';

/** `sources` are the ones already added. */
export async function readFile(picked: PickedDocument, sources: ImportSource[]): Promise<ImportSource> {
  const file = { ...picked, name: picked.name || 'file' };
  if (/\.xlsx?$/i.test(file.name)) throw new SourceRefused(t('clients.importSpreadsheetGuidance'));
  const isPdf = /\.pdf$/i.test(file.name) || file.mimeType === 'application/pdf';
  const content = await (isPdf ? readPdf : readText)(file, sources);
  return { id: newSourceId(), label: file.name, content, format: isPdf ? 'pdf' : 'csv' };
}

async function readPdf({ uri, size = 0 }: PickedDocument, sources: ImportSource[]): Promise<string> {
  requireVisualRoom(sources);
  if (size > MAX_PDF_BYTES) throw new SourceRefused(t('clients.importPdfTooLarge'));
  const base64 = await files.base64At(uri);
  if (base64.length > MAX_BASE64_LENGTH) throw new SourceRefused(t('clients.importPdfTooLarge'));
  return `data:application/pdf;base64,${base64}`;
}

async function readText({ uri, name, size = 0 }: PickedDocument, sources: ImportSource[]): Promise<string> {
  if (size > MAX_FILE_BYTES) throw new SourceRefused(t('clients.importFileTooLarge'));
  const text = decodeText(await files.bytesAt(uri));
  if (text === null) throw new SourceRefused(t('clients.importUnsupportedFile', { name }));
  if (!text.trim()) throw new SourceRefused(t('clients.importEmptyFile', { name }));
  if (!textFits(sources, text)) throw new SourceRefused(t('clients.importTooMuchFile'));
  return text;
}
