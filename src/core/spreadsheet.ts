// Cells of CSV files for texts that people write.

/** A spreadsheet would run a text that begins like a formula, also after a blank: it gets an apostrophe. */
const withoutFormula = (text: string): string => (/^\s*[=+\-@]|^[\t\r]/.test(text) ? `'${text}` : text);

/** Always in quotes, and without blanks around it */
export const quotedCell = (value: string | number | null): string =>
  `"${withoutFormula(String(value ?? '').trim()).replaceAll('"', '""')}"`;

/** With its blanks, and in quotes only because of a comma, a quote or a line break */
export function textCell(text: string | null): string {
  const harmless = withoutFormula(text ?? '').replaceAll('"', '""');
  return /[,"\n\r]/.test(harmless) ? `"${harmless}"` : harmless;
}

/** The number of cells in the file's first row. */
export const columnCountOf = (csv: string): number =>
  csv
    .split('\n', 1)[0]!
    .replace(/"[^"]*"/g, '')
    .split(',').length;

/** Ends a file with one more row. `columnCount` is that of the file. */
export const withLastRow = (csv: string, columnCount: number, cells: readonly string[]): string =>
  `${csv.trimEnd()}\n${[...cells, ...Array<string>(columnCount - cells.length).fill('')].join()}\n`;
