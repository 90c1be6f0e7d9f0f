import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Worker } from 'node:worker_threads';

// The two packages that read files are large, so they are loaded only when a file comes.

/** Out of 100. What is below this is no text, but a table's lines or a shadow. */
const LEAST_CONFIDENCE = 40;
/** A table's lines, misread as characters at the edge of a word. */
const RULES = /^[|[\]_]+|^\((?!.*\))|[|[\]_]+$/g;
/** A capital "I" that was read for an "l", as in "EIm" and "WattIe", but not in "McIntyre". */
const I_FOR_L = /(?<=\p{L})(?<!Ma?c)I(?=\p{Ll})/gu;

interface Word {
  text: string;
  left: number;
  right: number;
}

/** A line for each line of print, with tabs between its columns. */
export async function textOfPicture(picture: Buffer): Promise<string> {
  const { createWorker, OEM, PSM } = await import('tesseract.js');
  const english = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng'));
  const worker = await createWorker('eng', OEM.LSTM_ONLY, {
    langPath: join(english, '4.0.0_best_int'),
    cacheMethod: 'none',
    // Without a handler a broken picture ends the process; `recognize` raises the error as well.
    errorHandler: () => {},
  });
  // Keeps the reader's thread from printing what is wrong with a picture.
  (worker as { worker?: Worker }).worker?.stderr.unpipe().resume();
  try {
    // By default, the reader skips tables whose cells have borders.
    await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_COLUMN, debug_file: '/dev/null' });
    const { data } = await worker.recognize(picture, { rotateAuto: true }, { blocks: true });
    return (data.blocks ?? [])
      .flatMap(({ paragraphs }) => paragraphs.flatMap(({ lines }) => lines))
      .filter(({ confidence }) => confidence >= LEAST_CONFIDENCE)
      .map(({ words, rowAttributes }) => {
        const placed = words.map(({ text, bbox }) => ({
          text: text.replace(RULES, '').replace(I_FOR_L, 'l'),
          left: bbox.x0,
          right: bbox.x1,
        }));
        return lineOf(
          placed.filter(({ text }) => text),
          rowAttributes.rowHeight,
        );
      })
      .join('\n');
  } finally {
    await worker.terminate();
  }
}

/**
 * Returns the text of a PDF, with tabs between columns. A page without text is a scan, so the text is read from its
 * pictures.
 */
export async function textOfPdf(file: Buffer): Promise<string> {
  const { extractImages, extractTextItems } = await import('unpdf');
  const bytes = () => new Uint8Array(file); // each read uses its bytes up
  const { items: pages } = await extractTextItems(bytes());
  const texts: string[] = [];
  for (const [index, items] of pages.entries()) {
    const printed = items.filter(({ str }) => str.trim());
    const lines = [...Map.groupBy(printed, ({ y }) => Math.round(y))].toSorted(([a], [b]) => b - a);
    for (const [, line] of lines) {
      const words = line.map(({ str, x, width }) => ({ text: str, left: x, right: x + width }));
      texts.push(
        lineOf(
          words.toSorted((a, b) => a.left - b.left),
          line[0]!.fontSize,
        ),
      );
    }
    const scans = printed.length ? [] : await extractImages(bytes(), index + 1, { format: 'png' });
    for (const { data } of scans) texts.push(await textOfPicture(Buffer.from(data)));
  }
  return texts.join('\n');
}

/** Joins a line's words. A gap wider than the letters are high separates columns; a tiny one is within a word. */
function lineOf(words: Word[], height: number): string {
  const spaced = words.map(({ text, left }, i) => {
    const gap = i ? (left - words[i - 1]!.right) / height : 0;
    return (gap > 0.9 ? '\t' : gap > 0.05 ? ' ' : '') + text;
  });
  return spaced.join('');
}
