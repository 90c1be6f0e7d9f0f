import { round2Money } from '../money.ts';

// The cells of a bank's CSV export, and a simple reader of its lines. `readStatementCsv.ts` reads whole files.

export const DELIMITERS = [',', ';', '\t'] as const;
/** The layout is recognised from the first lines alone. */
const SAMPLE_LINES = 60;
const HEADER_LINES = 5;
const HEADER_WORDS =
  /date|amount|debit|credit|description|narrative|details|particulars|transaction|balance|payee|reference/i;
const DESCRIPTION_WORDS = /description|narrative|details|particulars|transaction|payee|reference/;
const DEBIT_WORDS = /debit|withdrawal|money out|spent/;
const CREDIT_WORDS = /credit|deposit|money in|received/;
const DEBIT_MARKERS = ['DR', 'D', 'DEBIT'];
const CREDIT_MARKERS = ['CR', 'C', 'CREDIT'];
const HALF_A_CENT = 0.005;
/** To recognise a column of dates or amounts by its cells, at least this share of them must fit. */
const MOST = 0.8;
/** In characters. To search a cell of a megabyte for an amount would take minutes. */
const LONGEST_AMOUNT = 100;

export type DateOrder = 'DMY' | 'MDY' | 'YMD';

export interface ColumnMap {
  delimiter: (typeof DELIMITERS)[number];
  /** -1 without a header. */
  headerRow: number;
  dateCol: number;
  dateOrder: DateOrder;
  /** Joined, they are the description. */
  descCols: number[];
  /** Money out and money in, where each has its own column. */
  debitCol?: number;
  creditCol?: number;
  amountCol?: number;
  creditsArePositive: boolean;
  /** With `amountCol`: says "DR" or "CR". */
  markerCol?: number;
}

export interface StatementLine {
  date: string;
  /** In units of the currency, above 0. */
  amount: number;
  description: string;
  id?: string;
}

export interface ParsedStatement {
  credits: StatementLine[];
  debits: number;
  invalid: number;
}

/** The cells of a line, trimmed. Doubled quotes inside a quoted cell count as one. */
export function splitCsvLine(line: string, delimiter: string): string[] {
  const cells: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let at = 0; at < line.length; at++) {
    const char = line.charAt(at);
    if (isQuoted && char === '"' && line.charAt(at + 1) === '"') {
      cell += '"';
      at++;
    } else if (char === '"') {
      isQuoted = !isQuoted;
    } else if (char === delimiter && !isQuoted) {
      cells.push(cell.trim());
      cell = '';
    } else {
      cell += char;
    }
  }
  return [...cells, cell.trim()];
}

/** A signed amount, also as "(12.50)", "12.50-", "12.50DR" or "1.234,56". NaN without one. */
export function parseMoney(text: string | null | undefined): number {
  if (!text || text.length > LONGEST_AMOUNT) return Number.NaN;
  // Some exports print the real minus sign or a dash.
  const given = text.replace(/[\u2212\u2013]/g, '-');
  const isBracketed = /^[^\d(]*\([^()]*\d[^()]*\)\D*$/.test(given);
  const isMarked = /(?:^|[^a-z_])dr(?![a-z_])/i.test(given);
  const digits = given.replace(/[^\d.,-]/g, '');
  const isMinus = isBracketed || isMarked || digits.endsWith('-');
  const number = Number.parseFloat(withDecimalPoint(digits.replace(/-+$/, '')));
  if (!Number.isFinite(number)) return Number.NaN;
  return isMinus && !digits.startsWith('-') ? -number : number;
}

function withDecimalPoint(digits: string): string {
  const isCommaDecimal = digits.includes('.')
    ? digits.lastIndexOf(',') > digits.lastIndexOf('.')
    : !/,\d{3}(?!\d)/.test(digits);
  return isCommaDecimal ? digits.replaceAll('.', '').replace(',', '.') : digits.replaceAll(',', '');
}

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const monthOf = (name: string) => MONTHS.indexOf(name.slice(0, 3).toLowerCase()) + 1;

const YEAR_FIRST = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})/;
const NUMERIC = /^(\d{1,2})[-/.](\d{1,2})[-/.](\d{2,4})/;
const DAY_FIRST = /^(\d{1,2})[\s-]+([a-z]{3,9})\.?[\s-]+(\d{2,4})/i;
const MONTH_FIRST = /^([a-z]{3,9})\.?[\s-]+(\d{1,2}),?[\s-]*(\d{2,4})/i;

/** "YYYY-MM-DD" of a date as banks write it; a time after it is left out. */
export function parseDateCell(text: string, order: string): string | null {
  const given = text.trim();
  const [, fullYear, yearsMonth, yearsDay] = YEAR_FIRST.exec(given) ?? [];
  if (fullYear) return isoDay(fullYear, Number(yearsMonth), yearsDay);
  const [, first, second, year] = NUMERIC.exec(given) ?? [];
  if (year)
    return order === 'MDY' ? isoDay(year, Number(first), second) : isoDay(year, Number(second), first);
  const [, day, dayMonth = '', dayYear] = DAY_FIRST.exec(given) ?? [];
  if (monthOf(dayMonth)) return isoDay(dayYear, monthOf(dayMonth), day);
  const [, month = '', monthDay, monthYear] = MONTH_FIRST.exec(given) ?? [];
  return monthOf(month) ? isoDay(monthYear, monthOf(month), monthDay) : null;
}

/** Null for a day that doesn't exist. */
function isoDay(yearText: string | undefined, month: number, day: string | undefined): string | null {
  const year = Number(yearText) + (Number(yearText) < 100 ? 2000 : 0);
  if (!(year >= 2000 && year <= 2100)) return null;
  const date = new Date(Date.UTC(year, month - 1, Number(day)));
  const isReal = date.getUTCMonth() === month - 1 && date.getUTCDate() === Number(day);
  return isReal ? date.toISOString().slice(0, 10) : null;
}

/** The first lines as a table. */
function tableOf(lines: string[]) {
  const pieces = (delimiter: string) =>
    [0, 1].reduce((sum, at) => sum + (lines[at] ?? '').split(delimiter).length, 0);
  const delimiter = DELIMITERS.reduce((best, next) => (pieces(next) > pieces(best) ? next : best));
  if (pieces(delimiter) < 4) return null;

  const sample = lines.slice(0, SAMPLE_LINES).map((line) => splitCsvLine(line, delimiter));
  const widths = sample.map((cells) => cells.length).sort((a, b) => b - a);
  const columns = Array.from({ length: widths[Math.floor(widths.length / 2)] ?? 0 }, (_, column) => column);
  const headerRow = sample
    .slice(0, HEADER_LINES)
    .findIndex((cells) => cells.filter((cell) => HEADER_WORDS.test(cell)).length >= 2);
  const titles = headerRow < 0 ? [] : (sample[headerRow] ?? []).map((title) => title.toLowerCase());
  const rows = sample.slice(headerRow + 1).filter((cells) => cells.length > 1);
  if (columns.length < 2 || !rows.length) return null;

  const filled = (column: number) => rows.flatMap((cells) => cells[column] || []);
  return {
    delimiter,
    headerRow,
    columns,
    titles,
    rows,
    titled: (test: (title: string) => boolean): number | undefined => {
      const column = titles.findIndex(test);
      return column < 0 ? undefined : column;
    },
    filled,
    /** The share of the column's filled cells that pass, from 0 to 1. */
    share: (column: number, test: (cell: string) => boolean): number => {
      const cells = filled(column);
      return cells.length ? cells.filter(test).length / cells.length : 0;
    },
  };
}

type Table = NonNullable<ReturnType<typeof tableOf>>;

/** Null when the layout isn't known. `preferredOrder` decides only where all dates can be read both ways. */
export function inferColumnMap(lines: string[], preferredOrder: DateOrder): ColumnMap | null {
  const table = tableOf(lines);
  const dates = table && datesOf(table, preferredOrder);
  if (!table || !dates) return null;
  const { delimiter, headerRow } = table;
  const debitCol = table.titled((title) => DEBIT_WORDS.test(title));
  const creditCol = table.titled((title) => CREDIT_WORDS.test(title));
  if (debitCol !== undefined && creditCol === undefined) return null;

  const layout = { delimiter, headerRow, ...dates, creditsArePositive: true };
  if (debitCol !== undefined && creditCol !== undefined && debitCol !== creditCol) {
    const descCols = describing(table, [dates.dateCol, debitCol, creditCol]);
    return descCols.length ? { ...layout, descCols, debitCol, creditCol } : null;
  }
  const amountCol = amountColumn(table, dates.dateCol);
  if (amountCol === undefined) return null;
  const markerCol = table.columns.find(
    (column) => column !== dates.dateCol && column !== amountCol && table.share(column, isMarker) === 1,
  );
  const descCols = describing(table, [dates.dateCol, amountCol, debitCol, creditCol, markerCol]);
  if (!descCols.length) return null;
  return { ...layout, descCols, amountCol, ...(markerCol !== undefined && { markerCol }) };
}

function datesOf({ columns, titled, filled, share }: Table, preferredOrder: DateOrder) {
  const readAs = (column: number, order: DateOrder) =>
    share(column, (cell) => parseDateCell(cell, order) !== null);
  const score = (column: number) => Math.max(readAs(column, 'DMY'), readAs(column, 'MDY'));
  const best = Math.max(...columns.map(score), 0.9);
  const dateCol =
    titled((title) => title.includes('date')) ?? columns.find((column) => score(column) === best);
  if (dateCol === undefined || score(dateCol) < MOST) return null;
  const dayFirst = readAs(dateCol, 'DMY');
  const monthFirst = readAs(dateCol, 'MDY');
  const likely = dayFirst >= monthFirst ? 'DMY' : 'MDY';
  const isOpen = dayFirst >= MOST && monthFirst >= MOST;
  return { dateCol, dateOrder: surerOrder(filled(dateCol), isOpen ? preferredOrder : likely) };
}

function amountColumn({ columns, titled, share }: Table, dateCol: number): number | undefined {
  const balanceCol = titled((title) => title.includes('balance'));
  const isMoney = (cell: string) => /\d/.test(cell) && Number.isFinite(parseMoney(cell));
  return (
    titled((title) => title.includes('amount') && !/debit|withdrawal/.test(title)) ??
    columns.find((column) => column !== dateCol && column !== balanceCol && share(column, isMoney) >= MOST)
  );
}

/** The columns that say what a payment was. */
function describing(table: Table, others: (number | undefined)[]): number[] {
  const titled = table.titles.flatMap((title, column) => (DESCRIPTION_WORDS.test(title) ? [column] : []));
  if (titled.length) return titled;
  return table.columns.filter((column) => !others.includes(column) && isText(table, column));
}

const isText = ({ share }: Table, column: number) => share(column, (cell) => /[a-z]{3}/i.test(cell)) >= 0.5;

/** A day above 12 tells the order for all dates of the file. */
function surerOrder(dates: string[], likely: DateOrder): DateOrder {
  const numeric = dates.flatMap((cell) => {
    const found = NUMERIC.exec(cell);
    return found ? [found] : [];
  });
  const isDayFirst = numeric.some(([, first]) => Number(first) > 12);
  const isMonthFirst = numeric.some(([, , second]) => Number(second) > 12);
  if (isDayFirst !== isMonthFirst) return isDayFirst ? 'DMY' : 'MDY';
  return dates.some((cell) => /^\d{4}[-/]/.test(cell)) ? 'YMD' : likely;
}

const isMarker = (cell: string) => [...DEBIT_MARKERS, ...CREDIT_MARKERS].includes(cell.toUpperCase());

export function applyColumnMap(lines: string[], map: ColumnMap): ParsedStatement {
  const credits: StatementLine[] = [];
  let debits = 0;
  let invalid = 0;
  for (const line of lines.slice(map.headerRow + 1)) {
    if (!line.trim()) continue;
    const cells = splitCsvLine(line, map.delimiter);
    const date = parseDateCell(cells[map.dateCol] ?? '', map.dateOrder);
    const received = date === null ? null : receivedIn(cells, map);
    if (date === null || received === null) invalid++;
    else if (received < 0) debits++;
    else credits.push({ date, amount: round2Money(received), description: textOf(cells, map.descCols) });
  }
  return { credits, debits, invalid };
}

export const textOf = (cells: string[], columns: number[]): string =>
  columns
    .map((column) => cells[column] ?? '')
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();

/** Below 0 for money out, null when the line doesn't tell. */
function receivedIn(cells: string[], map: ColumnMap): number | null {
  const amountIn = (column = -1) => {
    const amount = parseMoney(cells[column]);
    return Math.abs(amount) > HALF_A_CENT ? amount : 0;
  };
  if (map.amountCol === undefined) {
    const paidOut = amountIn(map.debitCol);
    const paidIn = amountIn(map.creditCol);
    if (paidOut && paidIn) return null;
    return paidIn || (paidOut ? -Math.abs(paidOut) : null);
  }
  const amount = amountIn(map.amountCol);
  if (!amount) return null;
  if (map.markerCol === undefined) return map.creditsArePositive ? amount : -amount;
  const marker = (cells[map.markerCol] ?? '').toUpperCase();
  if (DEBIT_MARKERS.includes(marker)) return -Math.abs(amount);
  return CREDIT_MARKERS.includes(marker) ? amount : null;
}
