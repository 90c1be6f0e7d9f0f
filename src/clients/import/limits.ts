import { t, tPlural } from '@/i18n/messages';
import type { SourceFormat } from '../../../supabase/functions/import-clients/wire';

/** A photo, a file or a pasted text from which clients are to be read. */
export interface ImportSource {
  id: string;
  label: string;
  /** A data URL for photos and PDFs, else the text. */
  content: string;
  format: SourceFormat;
}

/** Why a source isn't taken, in words for the user. */
export class SourceRefused extends Error {}

const MAX_SOURCES = 15;
const MAX_VISUAL_SOURCES = 10;
/** In bytes, a little less than the service accepts in one request. */
const MAX_WEIGHT = 15_000_000;
/** One character of text can take three bytes. */
const TEXT_WEIGHT = 3;
const MAX_TEXT_LENGTH = 1_500_000;
/** Above the limit, so that a text that is too long is refused, not silently cut off. */
export const MAX_PASTED_LENGTH = 2 * MAX_TEXT_LENGTH;

export const MAX_BASE64_LENGTH = 14_000_000;
export const MAX_PDF_BYTES = 10_000_000;
export const MAX_FILE_BYTES = 5_000_000;

const isVisual = ({ format }: ImportSource) => format === 'image' || format === 'pdf';
const lengthOf = (sources: ImportSource[]) => sources.reduce((sum, { content }) => sum + content.length, 0);
const textTotal = (sources: ImportSource[]) => lengthOf(sources.filter((source) => !isVisual(source)));

export const visualCount = (sources: ImportSource[]): number => sources.filter(isVisual).length;

const TITLES =
  /name|client|customer|phone|mobile|e-?mail|address|street|suburb|city|nombre|tel[eé]fono|direcci[oó]n|correo/gi;

/** Whether the first line has the columns' titles. Such a table can be read without a language model. */
export function isTitledTable(source: ImportSource): boolean {
  if (isVisual(source)) return false;
  const [line = ''] = source.content.split('\n', 1);
  // "Jan, 12 Hill Street, mobile 0412…" is a client, not titles.
  return !/\d\d/.test(line) && (line.match(TITLES)?.length ?? 0) > 1;
}

export const newSourceId = (): string => `src_${Date.now()}`;

/** How many photos or PDFs can still be added. Throws if none can. */
export function requireVisualRoom(sources: ImportSource[]): number {
  const room = MAX_VISUAL_SOURCES - visualCount(sources);
  if (room <= 0) throw new SourceRefused(t('clients.importTooManyPhotos'));
  return room;
}

export const textFits = (sources: ImportSource[], text: string): boolean =>
  textTotal(sources) + text.length <= MAX_TEXT_LENGTH;

/** Adds a source. Throws if one import can't carry them all. */
export function withSource(sources: ImportSource[], added: ImportSource): ImportSource[] {
  const all = [...sources, added];
  if (all.length > MAX_SOURCES) throw new SourceRefused(t('clients.importTooManySources'));
  if (isVisual(added)) requireVisualRoom(sources);
  const weight = lengthOf(all.filter(isVisual)) + textTotal(all) * TEXT_WEIGHT;
  if (weight > MAX_WEIGHT) throw new SourceRefused(t('clients.importTooBigForOne'));
  return all;
}

/** `text` is trimmed and not empty. `sources` are the ones already added. */
export function pastedSource(text: string, sources: ImportSource[]): ImportSource {
  if (!textFits(sources, text)) throw new SourceRefused(t('clients.importTooMuchText'));
  const lines = text.split('\n').length;
  return {
    id: newSourceId(),
    label: tPlural('clients.pastedTextLines', lines),
    content: text,
    format: text.includes(',') && lines > 2 ? 'csv' : 'text',
  };
}
