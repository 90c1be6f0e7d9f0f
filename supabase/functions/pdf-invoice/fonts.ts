import { readFile } from 'node:fs/promises';
import fontkit from '@pdf-lib/fontkit';
import { type PDFDocument, type PDFFont, StandardFonts } from 'pdf-lib';

export type FontFor = (text: string, isBold?: boolean) => PDFFont;

const OTHER_SCRIPTS = /[^\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{sc=Common}\p{sc=Inherited}]/gu;

/**
 * One line as it can be drawn. Letters of other scripts become boxes: the font has no Chinese, and the library
 * throws at Arabic on Deno, throws at Hindi anywhere, and turns a line with Hebrew around, its figures too.
 */
export const printable = (text: string): string =>
  text
    .normalize()
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .replace(OTHER_SCRIPTS, '□')
    .trim();

/**
 * Helvetica, which every reader has, knows Western European letters only and throws at any other. A text with
 * others is set in DejaVu Sans.
 */
export async function embedFonts(pdf: PDFDocument, allTexts: unknown): Promise<FontFor> {
  const regular = pdf.embedStandardFont(StandardFonts.Helvetica);
  const bold = pdf.embedStandardFont(StandardFonts.HelveticaBold);
  const known = new Set(regular.getCharacterSet());
  const isWestern = (text: string) => Array.from(text).every((sign) => known.has(sign.codePointAt(0)!));
  const allText = JSON.stringify(allTexts, (_key, value) =>
    typeof value === 'string' ? printable(value) : value,
  );
  const wide = isWestern(allText) ? null : await embedWideFont(pdf);
  return (text, isBold) => (wide && !isWestern(text) ? wide : isBold ? bold : regular);
}

async function embedWideFont(pdf: PDFDocument): Promise<PDFFont> {
  pdf.registerFontkit(fontkit);
  // Deployed by `static_files` in `config.toml`.
  const bytes = await readFile(new URL('./fonts/DejaVuSans.ttf', import.meta.url));
  return pdf.embedFont(new Uint8Array(bytes), { subset: true });
}
