import { isRecord } from '@/core/json';
import type { RemittanceRead, StatementFileRead } from '../../../supabase/functions/_shared/bank/types';

// The files that users upload: bank statements, or a payer's remittance advice

/** Limits both the file's bytes and its text's characters. */
export const CSV_MAX_BYTES = 1_000_000;
/** Of a PDF or photo. */
export const FILE_MAX_BYTES = 10_000_000;
export const FILE_MAX_BASE64_CHARS = Math.ceil(FILE_MAX_BYTES / 3) * 4;

/** Photos are shrunk to fit into this box, in pixels. It is high, as some are long screenshots of an app. */
const PHOTO_MAX_WIDTH = 2200;
const PHOTO_MAX_HEIGHT = 7900;

const LONGEST_NAME = 120;

export type FileKind = 'pdf' | 'image' | 'csv' | 'unknown';

interface NamedFile {
  name?: string;
  mimeType?: string;
}

const isPdfFile = ({ name = '', mimeType = '' }: NamedFile): boolean =>
  /pdf/i.test(mimeType) || /\.pdf$/i.test(name);

const isImageFile = ({ name = '', mimeType = '' }: NamedFile): boolean =>
  /^image\//i.test(mimeType) || /\.(jpe?g|png|hei[cf]|webp)$/i.test(name);

const isCsvFile = ({ name = '', mimeType = '' }: NamedFile): boolean =>
  /^text\/|csv|comma-separated/i.test(mimeType) || /\.(csv|txt|tsv)$/i.test(name);

export function kindOf(file: NamedFile): FileKind {
  if (isPdfFile(file)) return 'pdf';
  if (isImageFile(file)) return 'image';
  return isCsvFile(file) ? 'csv' : 'unknown';
}

const BASE64_STARTS = { JVBERi0: 'pdf', '/9j/': 'jpeg', iVBORw0KGgo: 'png' } as const;

export function kindFromBase64Head(text: string): 'pdf' | 'jpeg' | 'png' | null {
  const found = Object.entries(BASE64_STARTS).find(([start]) => text.startsWith(start));
  return found ? found[1] : null;
}

/** The width or height to which a photo must shrink; the other follows. Null if it fits, or has no known size. */
export function photoResize(
  width?: number | null,
  height?: number | null,
): { width: number } | { height: number } | null {
  if (!width || !height) return null;
  const byWidth = PHOTO_MAX_WIDTH / width;
  const byHeight = PHOTO_MAX_HEIGHT / height;
  if (byWidth >= 1 && byHeight >= 1) return null;
  return byHeight < byWidth ? { height: PHOTO_MAX_HEIGHT } : { width: PHOTO_MAX_WIDTH };
}

const KINDS = ['pdf', 'image'] as const;
const CHECKS = ['verified', 'unverified', 'suspect'] as const;

/** What the server says of a PDF or photo that it read. Null for anything else, as for a CSV. */
export function readFileInfo(raw: unknown): StatementFileRead | null {
  if (!isRecord(raw)) return null;
  const kind = KINDS.find((known) => known === raw.kind);
  const check = CHECKS.find((known) => known === raw.check);
  if (!kind || !check) return null;
  const remittance = raw.document === 'remittance' ? readRemittance(raw.remittance) : null;
  return {
    kind,
    check,
    skipped: countIn(raw.skipped),
    periodStart: textIn(raw.periodStart),
    periodEnd: textIn(raw.periodEnd),
    document: remittance ? 'remittance' : 'statement',
    remittance,
  };
}

const readRemittance = (raw: unknown): RemittanceRead | null =>
  isRecord(raw)
    ? {
        payer: nameIn(raw.payer),
        reference: nameIn(raw.reference),
        paymentDate: textIn(raw.paymentDate),
        printedDate: textIn(raw.printedDate),
        dateAssumed: raw.dateAssumed === true,
        futureDated: raw.futureDated === true,
        lines: countIn(raw.lines),
        numbered: countIn(raw.numbered),
      }
    : null;

const textIn = (value: unknown): string | null => (typeof value === 'string' ? value : null);
const nameIn = (value: unknown): string | null => textIn(value)?.trim().slice(0, LONGEST_NAME) || null;
const countIn = (value: unknown): number =>
  Number.isFinite(value) ? Math.max(0, Math.floor(Number(value))) : 0;

/** Whether the user must tick each match: the file may be misread, or announce a later payment. */
export const blocksPreselect = (file: StatementFileRead | null): boolean =>
  !!file && (file.check !== 'verified' || !!file.remittance?.futureDated);

export const statementFileAllowed = (csvOnly: boolean, kind: FileKind): boolean => !csvOnly || kind === 'csv';
