import { PageSizes, PDFDocument } from 'pdf-lib';
import type { ClientDocument, Entry, Party } from '../_shared/documents/wire.ts';
import { present } from '../_shared/documents/formatters.ts';
import { embedFonts } from './fonts.ts';
import { embedLogo } from './logo.ts';
import { Sheet, type Text } from './sheet.ts';

/** Where the column of dates and totals begins, as a share of the width. */
const RIGHT_PART = 0.58;
/** The most that the logo takes, in points. */
const LOGO_SIZE = { width: 200, height: 60 };
const ACTIONS = { accept: 'Accept this quote online', pay: 'Pay online' };

export async function pdfOf(
  document: ClientDocument,
  viewUrl: string,
  paper: 'A4' | 'Letter',
  logo: Uint8Array | null,
): Promise<Uint8Array> {
  const pdf = await PDFDocument.create({ updateMetadata: false });
  pdf.setTitle(`${document.name} from ${document.from.name}`);
  const fonts = await embedFonts(pdf, [document, viewUrl]);
  const sheet = new Sheet(pdf, fonts, PageSizes[paper]);
  const picture = logo && (await embedLogo(pdf, logo));
  if (picture) sheet.picture(picture, LOGO_SIZE);
  writeHead(sheet, document);
  writeLines(sheet, document);
  writeTotals(sheet, document);

  const online = document.action && { heading: ACTIONS[document.action], paragraphs: [viewUrl] };
  for (const { heading, paragraphs } of present([...document.sections, online])) {
    sheet.gap(16);
    for (const [index, text] of paragraphs.entries()) {
      sheet.row({ texts: present([index === 0 && { text: heading, isBold: true }, { text }]) });
      sheet.gap(4);
    }
  }
  sheet.numberPages(document.name);
  return pdf.save();
}

const partyTexts = ({ name, details }: Party, size: number): Text[] => [
  { text: name, size, isBold: true },
  ...details.map((text) => ({ text, isQuiet: true })),
];

function writeHead(sheet: Sheet, { title, from, to, facts, standing }: ClientDocument): void {
  sheet.row(
    { texts: partyTexts(from, 16), to: RIGHT_PART - 0.03 },
    { texts: [{ text: title, size: 20, isBold: true }], from: RIGHT_PART, isRight: true },
  );
  sheet.gap(22);
  sheet.row(
    { texts: [{ text: to.label, isQuiet: true }, ...partyTexts(to, 11)], to: RIGHT_PART - 0.03 },
    {
      texts: facts.map(({ label, value }) => ({ text: `${label}: ${value}` })),
      from: RIGHT_PART,
      isRight: true,
    },
  );
  sheet.gap(16);
  if (!standing) return;
  sheet.row({ texts: [{ text: standing.text, size: 12, isBold: true }] });
  sheet.gap(12);
}

function writeLines(sheet: Sheet, { lines }: ClientDocument): void {
  const write = (texts: Text[], amount: Text) => {
    sheet.row({ texts, to: 0.8 }, { texts: [amount], from: 0.82, isRight: true });
    sheet.rule();
  };
  sheet.onNewPage = () => write([{ text: 'Description', isBold: true }], { text: 'Amount', isBold: true });
  sheet.onNewPage();
  for (const { description, detail, amount } of lines) {
    write(present([{ text: description }, detail && { text: detail, size: 9, isQuiet: true }]), {
      text: amount,
    });
  }
  sheet.onNewPage = () => {};
}

function writeTotals(sheet: Sheet, { breakdown, total }: ClientDocument): void {
  const write = ({ label, value }: Entry, style: Omit<Text, 'text'>) =>
    sheet.row(
      { texts: [{ text: label, ...style }], from: RIGHT_PART, to: 0.8 },
      { texts: [{ text: value, ...style }], from: 0.8, isRight: true },
    );
  sheet.keep(16 * breakdown.length + 32);
  for (const entry of breakdown) write(entry, {});
  if (breakdown.length) sheet.rule(RIGHT_PART);
  write(total, { size: 13, isBold: true });
}
