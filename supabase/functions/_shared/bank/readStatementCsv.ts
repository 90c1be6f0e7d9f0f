import { fromCents, toCents } from '../money.ts';
import {
  type ColumnMap,
  type DateOrder,
  DELIMITERS,
  describe,
  inferColumnMap,
  isHeader,
  type ParsedStatement,
  parseDateCell,
  parseMoney,
  paymentsIn,
  splitCsvLine,
  type StatementLine,
  withWholeTexts,
} from './statementCsv.ts';
import type { DirectionQuestion } from './types.ts';

/** Some banks put a summary above the payments. */
const SUMMARY_LINES = 30;
/** A quote that is still open after so many lines is no quote. */
const MAX_LINES_IN_CELL = 20;
const SAMPLES = 3;
const UNREAD_SHOWN = 20;
/** The status of money that hasn't moved yet, or never did. */
const NOT_BOOKED = /^(?:pending|failed|declined|denied|cancell?ed|reverted|reversed|returned)$/i;
/** Columns that say who paid, beyond those that `inferColumnMap` takes. */
const PAYER_TITLE = /^(?:name|counter ?party|memo|narration)$/i;
const FIGURE_TITLE = /date|amount|balance|total/i;

/** Which amounts are money in. */
export type CreditDirection = 'positive' | 'negative';

export interface CsvStatement extends ParsedStatement {
  withdrawals: StatementLine[];
  /** The first of the invalid lines, for the owner to look at. */
  unread?: string[];
}

/**
 * Reads a bank's whole CSV export. Null when it is no statement that can be read. Where the file doesn't tell which sign
 * marks money received, it answers with the question, and is called again with the owner's answer.
 */
export function readStatementCsv(
  text: string,
  preferredOrder: DateOrder,
  answer?: CreditDirection,
): CsvStatement | DirectionQuestion | null {
  const records = recordsOf(text);
  const table = records.slice(Math.max(0, records.slice(0, SUMMARY_LINES).findIndex(isTableHead)));
  const map = inferColumnMap(table, preferredOrder);
  if (!map) return null;
  const titles = splitCsvLine(table[map.headerRow] ?? '', map.delimiter);
  map.descCols = describing(map.descCols, titles);
  keepIdsApart(map, titles);
  // "State" can be that of an address, with the status in another column.
  const isStatus = titles.map((title) => /^(?:status|state)$/i.test(title));
  const lines = withWholeTexts(table, map).filter(
    (line) => !splitCsvLine(line, map.delimiter).some((cell, at) => isStatus[at] && NOT_BOOKED.test(cell)),
  );

  const otherCol = gapFiller(lines, map);
  if (map.amountCol !== undefined && otherCol !== undefined) {
    const direction = directionByBalance(rowsOf(lines, map, otherCol), map.amountCol);
    if (direction !== 'positive' && direction !== 'negative') return null;
    [map.creditCol, map.debitCol] =
      direction === 'positive' ? [map.amountCol, otherCol] : [otherCol, map.amountCol];
    delete map.amountCol;
  }
  if (map.amountCol !== undefined) {
    const rows = rowsOf(lines, map);
    if (!rows.length) return null;
    const markerCol = map.markerCol;
    if (markerCol === undefined) {
      const direction = answer ?? directionByBalance(rows, map.amountCol);
      if (!direction) return questionOn(rows);
      if (direction === 'unsigned') return null;
      map.creditsArePositive = direction === 'positive';
    } else {
      // Where debits are negative the sign says it all, also of a purchase that was paid back.
      const debits = rows.filter(({ cells }) => /^d/i.test(cells[markerCol] ?? ''));
      if (debits.filter(({ cents }) => cents < 0).length > debits.length / 2) delete map.markerCol;
    }
  }
  const { credits, withdrawals, invalid } = paymentsIn(lines, map);
  if (!credits.length && !withdrawals.length) return null;
  const statement = { credits, withdrawals, debits: withdrawals.length, invalid };
  return invalid ? { ...statement, unread: unreadIn(lines, map) } : statement;
}

const unreadIn = (lines: string[], map: ColumnMap): string[] =>
  lines
    .slice(map.headerRow + 1)
    .filter((line) => paymentsIn([line], { ...map, headerRow: -1 }).invalid)
    .map((line) => splitCsvLine(line, map.delimiter).filter(Boolean).join(' '))
    .filter(Boolean)
    .slice(0, UNREAD_SHOWN);

/** The file's lines, with those of a quoted cell in one, and without blank ones. */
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

/** Only a quote at a cell's start opens it: others are inches. */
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

const isTableHead = (line: string) =>
  DELIMITERS.some((delimiter) => {
    const cells = splitCsvLine(line, delimiter);
    return isHeader(cells) && cells.some((cell) => /date/i.test(cell));
  });

/** With the payer, but without a "Transaction Date", whose month would become part of the payer's name. */
function describing(descCols: number[], titles: string[]): number[] {
  const payers = titles.flatMap((title, column) => (PAYER_TITLE.test(title) ? [column] : []));
  const found = [...new Set([...descCols, ...payers])].sort((a, b) => a - b);
  const texts = found.filter((column) => !FIGURE_TITLE.test(titles[column] ?? ''));
  return texts.length ? texts : found;
}

/** In the description, an id that no other payment has would keep its payer from being known again. */
function keepIdsApart(map: ColumnMap, titles: string[]): void {
  // A "Reference ID" can be what the payer wrote.
  const isId = (column: number) => /(?:transaction|txn)[ _]?id$/i.test(titles[column] ?? '');
  const texts = map.descCols.filter((column) => !isId(column));
  const idCol = map.descCols.find(isId);
  if (idCol !== undefined && texts.length) Object.assign(map, { idCol, descCols: texts });
}

/**
 * The column that is filled where the amount's is empty. Without titles that we know, money in and money out in columns of
 * their own look like one with gaps.
 */
function gapFiller(lines: string[], map: ColumnMap): number | undefined {
  const { amountCol, headerRow, delimiter, dateCol, dateOrder } = map;
  if (amountCol === undefined) return undefined;
  const rows = lines
    .slice(headerRow + 1)
    .map((line) => splitCsvLine(line, delimiter))
    .filter((cells) => parseDateCell(cells[dateCol] ?? '', dateOrder));
  if (rows.every((cells) => cells[amountCol])) return undefined;
  const column = (rows[0] ?? []).findIndex((_cell, at) =>
    rows.every((cells) => !cells[at] !== !cells[amountCol]),
  );
  return column < 0 ? undefined : column;
}

interface Row {
  date: string;
  cells: string[];
  /** With its sign. */
  cents: number;
  description: string;
}

/** `outCol` holds money out, if `map.amountCol` is money in, or the other way round. */
const rowsOf = (lines: string[], map: ColumnMap, outCol = -1): Row[] =>
  lines.slice(map.headerRow + 1).flatMap((line) => {
    const cells = splitCsvLine(line, map.delimiter);
    const date = parseDateCell(cells[map.dateCol] ?? '', map.dateOrder);
    const cents = toCents(parseMoney(cells[map.amountCol ?? -1])) || -toCents(parseMoney(cells[outCol]));
    return date && cents ? [{ date, cells, cents, description: describe(cells, map) }] : [];
  });

/** Which sign makes the balance grow. "unsigned": neither, as money in and out look alike. */
function directionByBalance(rows: Row[], amountCol: number): CreditDirection | 'unsigned' | undefined {
  const first = rows[0]?.date ?? '';
  const last = rows.at(-1)?.date ?? '';
  // Payments of one day alone can stand in either order.
  const orders = [...(first <= last ? [rows] : []), ...(first >= last ? [rows.toReversed()] : [])];
  const isUnsigned = rows.every(({ cents }) => cents > 0);
  const found = orders.flatMap((ordered) =>
    (rows[0]?.cells ?? []).flatMap((_cell, column) => {
      if (column === amountCol) return [];
      const balances = ordered.map(({ cells }) => toCents(parseMoney(cells[column])));
      const grown = ordered.slice(1).map((row, at) => ({
        cents: row.cents,
        by: (balances[at + 1] ?? 0) - (balances[at] ?? 0),
      }));
      const along = grown.filter(({ cents, by }) => by === cents).length;
      const against = grown.filter(({ cents, by }) => by === -cents).length;
      // Banks may leave a line out.
      const isBalance = along + against > 0 && along + against >= grown.length * 0.8;
      if (!isBalance) return [];
      if (isUnsigned && along && against) return 'unsigned' as const;
      return along > against ? ('positive' as const) : ('negative' as const);
    }),
  );
  const told = new Set(found);
  if (told.size > 1) told.delete('unsigned');
  return told.size === 1 ? [...told][0] : undefined;
}

function questionOn(rows: Row[]): DirectionQuestion {
  const samples = (sign: number) =>
    rows
      .filter(({ cents }) => Math.sign(cents) === sign)
      .slice(0, SAMPLES)
      .map(({ cents, description }) => ({ amount: fromCents(cents), description }));
  return { needsDirection: true, positive: samples(1), negative: samples(-1) };
}
