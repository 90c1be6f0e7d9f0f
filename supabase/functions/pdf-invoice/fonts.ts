import { readFile } from 'node:fs/promises';
import fontkit from '@pdf-lib/fontkit';
import { type PDFDocument, type PDFFont, StandardFonts } from 'pdf-lib';

/** A text as it can be drawn, in one font. */
export interface TypesetText {
  paragraphs: string[];
  font: PDFFont;
}

export type Typesetter = (text: string, isBold?: boolean) => TypesetText;

const OTHER_SCRIPTS = /[^\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{sc=Common}\p{sc=Inherited}]/gu;

/**
 * Letters of other scripts become boxes. The font has no Chinese. The library throws at Hindi, and on Deno at Arabic,
 * and it prints lines with Hebrew backwards.
 */
const printable = (line: string): string =>
  line
    .normalize()
    .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .replace(OTHER_SCRIPTS, '□')
    .trim();

const knows = (font: PDFFont) => {
  const letters = new Set(font.getCharacterSet());
  return (letter: string) => letters.has(letter.codePointAt(0)!);
};

/**
 * Helvetica, which every reader has, knows Western European letters only and throws at any other. A text with others is
 * set in DejaVu Sans.
 */
export async function embedFonts(pdf: PDFDocument, allTexts: unknown): Promise<Typesetter> {
  const regular = pdf.embedStandardFont(StandardFonts.Helvetica);
  const bold = pdf.embedStandardFont(StandardFonts.HelveticaBold);
  const isWesternLetter = knows(regular);
  const isWestern = (text: string) => Array.from(text).every(isWesternLetter);
  const allText = JSON.stringify(allTexts, (_key, value) =>
    typeof value === 'string' ? printable(value) : value,
  );
  const wide = isWestern(allText) ? null : await embedWideFont(pdf);
  const isDrawn = wide && knows(wide);
  return (text, isBold) => {
    const paragraphs = text.split('\n').map(printable);
    if (!isDrawn || isWestern(paragraphs.join(''))) return { paragraphs, font: isBold ? bold : regular };
    // Draws boxes for what the font lacks, such as most emoji. The font's own sign for them is wider than the width
    // that it reports.
    const withBoxes = (line: string) =>
      Array.from(line, (letter) => (isDrawn(letter) ? letter : '□')).join('');
    return { paragraphs: paragraphs.map(withBoxes), font: wide };
  };
}

async function embedWideFont(pdf: PDFDocument): Promise<PDFFont> {
  pdf.registerFontkit(fontkit);
  // Deployed by `static_files` in `config.toml`.
  const bytes = await readFile(new URL('./fonts/DejaVuSans.ttf', import.meta.url));
  // Without ligatures each letter is as wide as when it stands alone.
  return pdf.embedFont(new Uint8Array(bytes), { subset: true, features: { liga: false } });
}
