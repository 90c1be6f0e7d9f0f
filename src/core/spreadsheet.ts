// Cells of CSV files for texts that people write.

/** Puts an apostrophe before a text that a spreadsheet might run as a formula. Such a text may begin with blanks. */
const withoutFormula = (text: string): string => (/^\s*[=+\-@]|^[\t\r]/.test(text) ? `'${text}` : text);

/** Always in quotes, and without blanks around it */
export const quotedCell = (value: string | number | null): string =>
  `"${withoutFormula(String(value ?? '').trim()).replaceAll('"', '""')}"`;

/** Keeps blanks around the text, and adds quotes only if it has a comma, a quote or a line break */
export function textCell(text: string | null): string {
  const harmless = withoutFormula(text ?? '').replaceAll('"', '""');
  return /[,"\n\r]/.test(harmless) ? `"${harmless}"` : harmless;
}

export const columnCountOf = (csv: string): number =>
  csv
    .split('\n', 1)[0]!
    .replace(/"[^"]*"/g, '')
    .split(',').length;

export const withLastRow = (csv: string, columnCount: number, cells: readonly string[]): string =>
  `${csv.trimEnd()}\n${[...cells, ...Array<string>(columnCount - cells.length).fill('')].join()}\n`;
