// @ts-types="@types/papaparse"
import Papa from 'papaparse';

const SAMPLE_LINES = 50;
/** Longer cells are cut, so that the patterns that read them stay quick. */
const LONGEST_CELL = 2000;
const NOTHING = /^(?:-+|n\/?a|none|null|#n\/a|#ref!|\?+)$/i;
const DITTO = /(?<=[,;\t] ?)"(?= ?(?:[,;\t]|$))/gm;

/** The cells of each row, tidied. A blank line is a row of empty cells. */
export function rowsOf(source: string): string[][] {
  let text = source
    .replace(/^\uFEFF/, '')
    .replace(/\r\n?|[\u2028\u2029\f]/g, '\n')
    .replace(/\n{3,}/g, '\n\n') // a sheet may end in a million empty lines
    .replace(/^sep=.\n/i, '');
  // Two `"` that mean "the same as above" would quote the rows between them.
  if (!text.replace(DITTO, '').includes('"')) text = text.replace(DITTO, '');
  const lines = text.split('\n');
  const delimiter = delimiterOf(lines);
  const { data, errors } = Papa.parse<string[]>(text, { delimiter });
  // One stray quotation mark would swallow all rows after it.
  const rows = errors.length ? lines.map((line) => cellsOf(line, delimiter)) : data;
  return rows.map((cells) => cells.map(tidy));
}

function cellsOf(line: string, delimiter: string): string[] {
  const { data, errors } = Papa.parse<string[]>(line, { delimiter });
  return errors.length ? line.replaceAll('"', '').split(delimiter) : (data[0] ?? ['']);
}

/** Commas come last, as addresses hold them too. */
function delimiterOf(lines: string[]): string {
  const sample = lines
    .filter((line) => line.trim())
    .slice(0, SAMPLE_LINES)
    .map((line) => line.replace(/"[^"]*"/g, ''));
  const linesWith = (mark: string) => sample.filter((line) => line.includes(mark)).length;
  const isUsual = (mark: string) => linesWith(mark) > 0 && linesWith(mark) >= linesWith(',') * 0.75;
  if (isUsual('\t')) return '\t';
  // Under a heading with commas, semicolons belong to the notes.
  const [first = ''] = sample;
  return [';', '|'].find((mark) => isUsual(mark) && (first.includes(mark) || !first.includes(','))) ?? ',';
}

/** Some programs export a whole address, or all labels, as one piece of JSON. */
function valuesIn(cell: string): string {
  if (!/^[[{].*[\]}]$/s.test(cell)) return cell;
  const values: string[] = [];
  try {
    JSON.parse(cell, (_key, value) => {
      if (typeof value !== 'object') values.push(String(value));
    });
    return values.join(', ');
  } catch {
    return cell;
  }
}

function tidy(cell: string): string {
  if (!cell) return '';
  const text = valuesIn(cell)
    .slice(0, LONGEST_CELL)
    .trim()
    .replace(/^="(.*)"$/, '$1') // how exports keep a leading zero
    .replace(/^'(?=\s*[=+\-@])/, '') // how exports keep a text from being run as a formula
    .replace(/^(\d{4,})\.0$/, '$1') // a phone number or postcode that a program stored as a figure
    .replace(/(?<![\s,])[\s,]*\n\s*/g, ', ')
    .replace(/\p{Cf}/gu, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .toWellFormed()
    .trim();
  return NOTHING.test(text) ? '' : text;
}
