import { DELIMITERS, parseDateCell, parseMoney, splitCsvLine } from './statementCsv.ts';

// A bank's CSV export as a table, whatever stands above it.

/** A quotation mark that stays open for so many lines is part of the text. */
const MAX_LINES_IN_CELL = 20;
/** An amount, but not "062-000 12345678" or "0043210". */
const AMOUNT_ALONE = /^\D*(?!0\d|\d{8})\d{1,3}(?:[,.'\s]?\d{3})*(?:[.,]\d{1,2}0*)?\D*$/;
/** Some banks write a dash where there is no amount. */
const EMPTY = /^[-\u2013\u2014]$/;
const CURRENCY = /\b(?:AUD|CAD|EUR|GBP|NZD|USD)\b/i;

export interface StatementTable {
  /** Empty without a header. */
  titles: string[];
  /** All lines below the header. */
  rows: string[][];
  above: string;
  /** How many cells most payments have. */
  width: number;
}

export const isDate = (cell = ''): boolean =>
  !/[;\t]/.test(cell) && (parseDateCell(cell, 'DMY') ?? parseDateCell(cell, 'MDY')) !== null;

export const isMoney = (cell = ''): boolean =>
  Number.isFinite(parseMoney(cell)) &&
  AMOUNT_ALONE.test(cell) &&
  !/[a-z]{3}/i.test(cell.replace(CURRENCY, ''));

/** Null without a payment. */
export const tableIn = (text: string, today: string): StatementTable | null =>
  tableOf(recordsOf(text)) ?? tableOf(recordsOf(withWholeDates(text, today)));

function tableOf(records: string[]): StatementTable | null {
  const isPayment = (cells: string[]) => cells.some(isDate) && cells.some(isMoney);
  const [sheet] = DELIMITERS.map((delimiter) => {
    const cells = records.map((record) =>
      splitCsvLine(record, delimiter).map((cell) => (EMPTY.test(cell) ? '' : cell)),
    );
    return { cells, payments: cells.filter(isPayment) };
  }).sort((a, b) => b.payments.length - a.payments.length);
  if (!sheet?.payments.length) return null;

  const { cells, payments } = sheet;
  const isHead = (line: string[]) =>
    line.filter(Boolean).length > 2 && !line.some((cell) => isDate(cell) || isMoney(cell));
  const first = cells.indexOf(payments[0]!);
  const head = cells.slice(0, first).findLastIndex(isHead);
  const widths = payments.map((line) => line.length).sort((a, b) => a - b);
  return {
    titles: cells[head] ?? [],
    rows: cells.slice(head < 0 ? first : head + 1),
    above: records.slice(0, head < 0 ? first : head).join('\n'),
    width: widths[Math.floor((widths.length - 1) / 2)]!,
  };
}

/** Rewrites "Thu 3 Dec", "09:30 03-12-26" and "20261203" like the dates of other banks. */
function withWholeDates(text: string, today: string): string {
  const START = '(^|[,;\\t]"?)';
  const END = '(?="?(?:[,;\\t\\r\\n]|$))';
  const year = Number(today.slice(0, 4));
  return text
    .replace(
      new RegExp(`${START}(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*\\.?|\\d\\d:\\d\\d) (?=\\d)`, 'gim'),
      '$1',
    )
    .replace(new RegExp(`${START}(20\\d\\d)([01]\\d)([0-3]\\d)${END}`, 'gm'), '$1$2-$3-$4')
    .replace(
      new RegExp(`${START}(\\d{1,2}[ -][a-z]{3,9}|[a-z]{3,9} \\d{1,2})${END}`, 'gim'),
      (all, start: string, day: string) => {
        const date = parseDateCell(`${day} ${year}`, 'DMY');
        return date ? `${start}${day} ${date > today ? year - 1 : year}` : all;
      },
    );
}

/** The file's lines, without blank ones. The lines of a quoted cell are joined. */
function recordsOf(text: string): string[] {
  const records: string[] = [];
  let open: string[] = [];
  let isQuoted = false;
  for (const line of text.replace(/^\uFEFF/, '').split(/\r\n?|\n/)) {
    open.push(line);
    isQuoted = endsQuoted(line, isQuoted);
    if (!isQuoted) {
      records.push(open.join(' '));
      open = [];
    } else if (open.length === MAX_LINES_IN_CELL) {
      records.push(...open);
      open = [];
      isQuoted = false;
    }
  }
  return [...records, ...open].filter((record) => record.trim());
}

/** A quotation mark opens a quoted cell only at the cell's start. Elsewhere, it may mean inches. */
function endsQuoted(line: string, wasQuoted: boolean): boolean {
  let isQuoted = wasQuoted;
  let canOpen = true;
  for (const char of line) {
    if (char === '"' && (isQuoted || canOpen)) {
      isQuoted = !isQuoted;
      // A doubled quote closes the cell and opens it again.
      canOpen = true;
    } else {
      canOpen = DELIMITERS.some((delimiter) => delimiter === char) || (canOpen && char === ' ');
    }
  }
  return isQuoted;
}
