import { round2Money } from '../money.ts';

// Reads credits from the lines of a bank's CSV export without being told its layout. `readStatementCsv.ts` reads whole files.

export const DELIMITERS = [',', ';', '\t'] as const;
/** What tells the layout is looked for in the first lines alone. */
const SAMPLE_LINES = 60;
const HEADER_LINES = 5;
const HEADER_WORDS =
  /date|amount|debit|credit|description|narrati(?:ve|on)|details|particulars|transaction|balance|payee|reference/i;
const DESCRIPTION_WORDS = /description|narrative|details|particulars|transaction|payee|reference/;
const DEBIT_WORDS = /debit|withdrawal|money out|paid out|spent|^out$/;
const CREDIT_WORDS = /credit|deposit|money in|paid in|received|^in$/;
const DEBIT_MARKERS = ['DR', 'D', 'DEBIT', 'WITHDRAWAL'];
const CREDIT_MARKERS = ['CR', 'C', 'CREDIT', 'DEPOSIT'];
const HALF_A_CENT = 0.005;
/** A column of dates also holds "PENDING", "Total" and the like. */
const LEAST_DATES = 0.5;
/** In characters. To search a cell of a megabyte for an amount would take minutes. */
const LONGEST_AMOUNT = 100;
/** Not "21/09/2026", "062-000 12345678" or "0043210". */
const AMOUNT_ALONE = /^\D*(?!0\d|\d{8})\d{1,3}(?:[,.'\s]?\d{3})*(?:[.,]\d{1,2})?\D*$/;

export type DateOrder = 'DMY' | 'MDY' | 'YMD';

export interface ColumnMap {
  delimiter: (typeof DELIMITERS)[number];
  /** -1 without a header. */
  headerRow: number;
  dateCol: number;
  dateOrder: DateOrder;
  /** Joined, they are the description. */
  descCols: number[];
  /** The bank's id of each payment. */
  idCol?: number;
  /** Money out and money in, where each has its own column. */
  debitCol?: number;
  creditCol?: number;
  /** Else one column for both. */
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

/** The cells of a line, trimmed. Doubled quotes inside a quoted cell are one. */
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

const isDate = (cell: string) => parseDateCell(cell, 'DMY') !== null || parseDateCell(cell, 'MDY') !== null;

/** Names columns. A line with a date is a payment, whatever its text says. */
export const isHeader = (cells: string[]): boolean =>
  cells.filter((cell) => HEADER_WORDS.test(cell)).length >= 2 && !cells.some(isDate);

/** The first lines as a table, with what its columns' titles and cells tell. */
function tableOf(lines: string[]) {
  const pieces = (delimiter: string) =>
    [0, 1].reduce((sum, at) => sum + (lines[at] ?? '').split(delimiter).length, 0);
  const delimiter = DELIMITERS.reduce((best, next) => (pieces(next) > pieces(best) ? next : best));
  if (pieces(delimiter) < 4) return null;

  const sample = lines.slice(0, SAMPLE_LINES).map((line) => splitCsvLine(line, delimiter));
  const widths = sample.map((cells) => cells.length).sort((a, b) => b - a);
  const columns = Array.from({ length: widths[Math.floor(widths.length / 2)] ?? 0 }, (_, column) => column);
  const headerRow = sample.slice(0, HEADER_LINES).findIndex(isHeader);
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
    /** The first column with such a title. */
    titled: (test: (title: string) => boolean): number | undefined => {
      const column = titles.findIndex(test);
      return column < 0 ? undefined : column;
    },
    /** The column's cells that aren't empty. */
    filled,
    /** How many of them pass, from 0 to 1. */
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

function datesOf({ columns, titles, filled, share }: Table, preferredOrder: DateOrder) {
  const readAs = (column: number, order: DateOrder) =>
    share(column, (cell) => parseDateCell(cell, order) !== null);
  const score = (column: number) => Math.max(readAs(column, 'DMY'), readAs(column, 'MDY'));
  // Some banks fill an "Effective Date" only where it differs.
  const dated = columns.filter((column) => titles[column]?.includes('date'));
  const count = (column: number) => score(column) * filled(column).length;
  const most = Math.max(...dated.map(count));
  const dateCol = dated.find((column) => count(column) >= most * 0.8) ?? bestOf(columns, score, 0.9);
  if (dateCol === undefined || score(dateCol) < LEAST_DATES) return null;
  const dayFirst = readAs(dateCol, 'DMY');
  const monthFirst = readAs(dateCol, 'MDY');
  const likely = dayFirst >= monthFirst ? 'DMY' : 'MDY';
  const isOpen = dayFirst >= LEAST_DATES && monthFirst >= LEAST_DATES;
  return { dateCol, dateOrder: surerOrder(filled(dateCol), isOpen ? preferredOrder : likely) };
}

function amountColumn(table: Table, dateCol: number): number | undefined {
  const { columns, titles, titled, share } = table;
  const balanceCol = titled((title) => title.includes('balance'));
  const readable = columns.filter(
    (column) =>
      column !== dateCol &&
      column !== balanceCol &&
      share(column, (cell) => /\d/.test(cell) && Number.isFinite(parseMoney(cell))) >= 0.8,
  );
  // Texts with digits, a payer's references, further dates and account numbers can be read as money too, but less likely are.
  const likelihood = (column: number) =>
    (isText(table, column) || DESCRIPTION_WORDS.test(titles[column] ?? '') ? 0 : 2) +
    (share(column, (cell) => AMOUNT_ALONE.test(cell)) >= 0.5 ? 1 : 0);
  const named = columns.filter((column) => /^(?!.*(?:debit|withdrawal)).*amount/.test(titles[column] ?? ''));
  if (!named.length) return bestOf(readable, likelihood, 0);
  // "Orig amount" is what a shop abroad was paid. In a few lines the balance can fit both.
  const plainness = (title = '') => (title === 'amount' ? 0.02 : /orig|foreign/.test(title) ? 0 : 0.01);
  return bestOf(named, (column) => borneOut(table, column, balanceCol) + plainness(titles[column]), 0);
}

/** By what share of the amounts the running balance changes, from 0 to 1. */
function borneOut({ rows }: Table, column: number, balanceCol = -1): number {
  const lines = rows
    .map((cells) => ({ amount: parseMoney(cells[column]), balance: parseMoney(cells[balanceCol]) }))
    .filter(({ amount, balance }) => Number.isFinite(amount) && Number.isFinite(balance));
  const fitting = [lines, lines.toReversed()].map(
    (ordered) =>
      ordered.slice(1).filter(({ amount, balance }, at) => {
        const change = Math.abs(balance - ordered[at]!.balance);
        return Math.abs(change - Math.abs(amount)) < HALF_A_CENT;
      }).length,
  );
  return lines.length > 1 ? Math.max(...fitting) / (lines.length - 1) : 0;
}

/** The columns that say what a payment was. */
function describing(table: Table, others: (number | undefined)[]): number[] {
  const titled = table.titles.flatMap((title, column) => (DESCRIPTION_WORDS.test(title) ? [column] : []));
  if (titled.length) return titled;
  return table.columns.filter((column) => !others.includes(column) && isText(table, column));
}

const isText = ({ share }: Table, column: number) => share(column, (cell) => /[a-z]{3}/i.test(cell)) >= 0.5;

/** The first of those that score highest, and at least `least`. */
function bestOf(columns: number[], score: (column: number) => number, least: number): number | undefined {
  const best = Math.max(...columns.map(score));
  return best >= least ? columns.find((column) => score(column) === best) : undefined;
}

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

/**
 * Some banks don't quote a text with commas, which moves the cells behind it. Such a line is put together again. Where an
 * amount may have had the comma, the running balance decides; without one the line counts as unread.
 */
export function withWholeTexts(lines: string[], map: ColumnMap): string[] {
  const { delimiter, headerRow, dateCol, dateOrder, descCols, amountCol, debitCol, creditCol } = map;
  const table = lines.map((line) => splitCsvLine(line, delimiter));
  const widths = table.map((cells) => cells.length).sort((a, b) => a - b);
  const width = widths[Math.floor(widths.length / 2)] ?? 0;
  const balanceCol = (table[headerRow] ?? []).findIndex((title) => /balance/i.test(title));
  const moneyCols = [amountCol, debitCol, creditCol].filter((column) => column !== undefined);
  const amountOf = (cells: string[]) => moneyCols.map((column) => cells[column] ?? '').join('');

  const isSound = (cells: string[]) =>
    parseDateCell(cells[dateCol] ?? '', dateOrder) !== null &&
    AMOUNT_ALONE.test(amountOf(cells)) &&
    !/[a-z]{3}/i.test(amountOf(cells));
  const isBorneOutAt = (at: number) => (cells: string[]) =>
    [table[at - 1], table[at + 1]].some((neighbour) => {
      const change = parseMoney(cells[balanceCol]) - parseMoney(neighbour?.[balanceCol]);
      return Math.abs(Math.abs(change) - Math.abs(parseMoney(amountOf(cells)))) < HALF_A_CENT;
    });

  return lines.map((line, at) => {
    const cells = table[at]!;
    const extra = cells.length - width;
    if (at <= headerRow || extra <= 0 || !cells.slice(width).some(Boolean)) return line;
    const joined = (column: number, glue: string) => [
      ...cells.slice(0, column),
      cells.slice(column, column + extra + 1).join(glue),
      ...cells.slice(column + extra + 1),
    ];
    const readings = [
      ...descCols.toReversed().map((column) => joined(column, `${delimiter} `)),
      ...moneyCols.map((column) => joined(column, delimiter)),
    ].filter(isSound);
    const isClear = new Set(readings.map(amountOf)).size === 1;
    const reading = isClear ? readings[0] : readings.find(isBorneOutAt(at));
    // All cells that would be read are empty then.
    return reading ? reading.map(quoted).join(delimiter) : delimiter.repeat(width) + quoted(cells.join(' '));
  });
}

const quoted = (cell: string) => `"${cell.replaceAll('"', '""')}"`;

/** The credits among the lines from which the map was made. */
export function applyColumnMap(lines: string[], map: ColumnMap): ParsedStatement {
  const { credits, withdrawals, invalid } = paymentsIn(lines, map);
  return { credits, debits: withdrawals.length, invalid };
}

/** Money in and money out, both with amounts above 0. */
export function paymentsIn(lines: string[], map: ColumnMap) {
  const credits: StatementLine[] = [];
  const withdrawals: StatementLine[] = [];
  let invalid = 0;
  for (const line of lines.slice(map.headerRow + 1)) {
    if (!line.trim()) continue;
    const cells = splitCsvLine(line, map.delimiter);
    const date = parseDateCell(cells[map.dateCol] ?? '', map.dateOrder);
    const received = date === null ? null : receivedIn(cells, map);
    if (date === null || received === null) {
      invalid++;
      continue;
    }
    const id = map.idCol !== undefined && { id: cells[map.idCol] };
    const amount = round2Money(Math.abs(received));
    (received > 0 ? credits : withdrawals).push({ date, amount, description: describe(cells, map), ...id });
  }
  return { credits, withdrawals, invalid };
}

/** The description's cells in one line. */
export const describe = (cells: string[], { descCols }: ColumnMap): string =>
  descCols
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
