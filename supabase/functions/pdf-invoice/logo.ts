import type { PDFDocument, PDFImage } from 'pdf-lib';

/** Limited, as each PDF holds the logo. PNGs are also decoded here. */
const MOST_BYTES = 5 * 1024 * 1024;
const MOST_PNG_PIXELS = 2048 * 2048;
const PNG_START = 0x89504e47;

/** Null if the file is too large or no picture: the document matters more than its logo. */
export async function embedLogo(pdf: PDFDocument, bytes: Uint8Array): Promise<PDFImage | null> {
  if (bytes.length > MOST_BYTES) return null;
  try {
    const head = new DataView(bytes.buffer, bytes.byteOffset);
    if (head.getUint32(0) !== PNG_START) return await pdf.embedJpg(bytes);
    const pixels = head.getUint32(16) * head.getUint32(20);
    return pixels <= MOST_PNG_PIXELS ? await pdf.embedPng(bytes) : null;
  } catch (error) {
    console.warn(`A logo can't be read: ${String(error)}`);
    return null;
  }
}
