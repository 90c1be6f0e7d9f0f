import { Refusal } from '../answer.ts';
import { fromCents } from '../money.ts';
import { parseMoney, type ParsedStatement, type StatementLine, textOf } from './statementCsv.ts';
import { type DateClues, dateOrderOf, dayColumn, dayOf } from './statementDates.ts';
import { findMoneyColumns } from './moneyColumns.ts';
import { isDate, tableIn } from './statementTable.ts';
import { findTextColumns, withWholeTexts } from './textColumns.ts';
import type { DirectionQuestion } from './types.ts';

const SAMPLES = 3;
const UNREAD_SHOWN = 20;
/** The status of money that hasn't moved, or has come back. */
const NOT_BOOKED =
  /^(?:pending|waiting|processing|scheduled|upcoming|on hold|failed|declined|denied|rejected|expired|cancell?ed|reverted|reversed|returned)$/i;
/** The text of a balance among the payments, but not a client's text such as "closing balance for lawns". */
const BALANCE =
  /^(?:(?:opening|closing|beginning|ending) balance(?: as of)?[^a-z]*|balance (?:brought|carried) forward)$/i;
/**
 * New Zealand's payers also write invoice numbers into the "Code" column, which elsewhere is the bank's. Only numbers
 * are read from it: other words would keep payers from being recognised.
 */
const CODE_TITLE = /^(?:analysis )?code$/i;
const INVOICE_CODE = /^\W*(?:inv\D*)?\d+$/i;

/** Which amounts are money in. */
export type CreditDirection = 'positive' | 'negative';

export interface CsvStatement extends ParsedStatement {
  withdrawals: StatementLine[];
  /** The first of the invalid lines, for the owner to look at. */
  unread?: string[];
}

interface Clues extends DateClues {
  /** Of the business, such as "aud". */
  currency: string;
}

/**
 * Reads a bank's whole CSV export. Returns null if it is no readable statement. If the file doesn't show which sign
 * marks money received, returns a question for the owner: then call again with their `answer`.
 */
export function readStatementCsv(
  text: string,
  clues: Clues,
  answer?: CreditDirection,
): CsvStatement | DirectionQuestion | null {
  const table = tableIn(text, clues.today);
  if (!table) return null;
  const { titles, width } = table;
  const columns = Array.from({ length: width }, (_, column) => column);
  const dateCol = dayColumn(table, columns);
  const others = columns.filter((column) => column !== dateCol);
  const isBooked = (cells: string[]) => !cells.some((cell) => NOT_BOOKED.test(cell) || BALANCE.test(cell));
  const paymentsIn = (rows: string[][]) =>
    rows.filter(
      (cells) =>
        cells.length >= width &&
        !cells.slice(width).some(Boolean) &&
        isDate(cells[dateCol]) &&
        isBooked(cells),
    );

  const found = findMoneyColumns(titles, paymentsIn(table.rows), others);
  const texts = found && findTextColumns(titles, paymentsIn(table.rows), others, found);
  if (!texts?.descCols.length) return null;
  const rows = withWholeTexts(table, dateCol, texts, found!);
  const payments = paymentsIn(rows);
  const money = findMoneyColumns(titles, payments, others);
  if (!money) return null;
  checkCurrency(titles, payments, money.columns, clues.currency);

  const order = dateOrderOf(
    payments.map((cells) => cells[dateCol]!),
    table.above,
    clues,
  );
  const sign = answer === 'negative' && !money.isSure ? -1 : 1;
  const codeCol = clues.currency === 'nzd' ? titles.findIndex((title) => CODE_TITLE.test(title)) : -1;
  const withCode = [...texts.descCols, codeCol].sort((a, b) => a - b);
  const describe = (cells: string[]): string => {
    const isNumber = (column: number) => INVOICE_CODE.test(cells[column] ?? '');
    // Payers also write the month into "Code". So its number only counts if no other column has one.
    return textOf(cells, isNumber(codeCol) && !texts.descCols.some(isNumber) ? withCode : texts.descCols);
  };
  const lines = rows.map((cells) => ({
    cells,
    date: dayOf(cells[dateCol] ?? '', order),
    cents: sign * money.centsIn(cells),
    description: describe(cells),
  }));
  const read = lines.filter(({ cells, date, cents }) => date && cents && (cents < 0 || isBooked(cells)));
  if (!read.length) return null;
  if (!money.isSure && !answer) return questionOn(read);

  const linesOf = (wanted: 1 | -1): StatementLine[] => {
    const numberOf = lookalikeNumbers();
    return read
      .filter(({ cents }) => Math.sign(cents) === wanted)
      .map(({ cells, date, cents, description }) => {
        const line = { date: date!, amount: fromCents(Math.abs(cents)), description };
        const id = texts.idCol === undefined ? numberOf(line, cells) : cells[texts.idCol];
        return { ...line, ...(id && { id }) };
      });
  };
  const withdrawals = linesOf(-1);
  const isNothing = (cells: string[]) => money.columns.every((column) => parseMoney(cells[column]) === 0);
  const unread = lines
    .filter(({ cells, date, cents }) => !(date && cents) && isBooked(cells) && !isNothing(cells))
    .map(({ cells }) => cells.filter(Boolean).join(' '))
    .filter(Boolean);
  return {
    credits: linesOf(1),
    withdrawals,
    debits: withdrawals.length,
    invalid: unread.length,
    ...(unread.length && { unread: unread.slice(0, UNREAD_SHOWN) }),
  };
}

/**
 * Returns a function that numbers equal payments from the second on. They differ only in another cell, such as the
 * balance after them. A line that is listed twice is the same payment.
 */
function lookalikeNumbers(): (line: StatementLine, cells: string[]) => string | undefined {
  const rowsByLook = new Map<string, string[]>();
  return (line, cells) => {
    // A payment that isn't booked yet has no balance. It may be listed again with one.
    const look = JSON.stringify([line, cells.map(Boolean)]);
    const row = JSON.stringify(cells);
    const rows = rowsByLook.get(look) ?? [];
    rowsByLook.set(look, rows);
    if (!rows.includes(row)) rows.push(row);
    return rows[0] === row ? undefined : String(rows.indexOf(row) + 1);
  };
}

/** Banks with accounts in several currencies add a column for the currency. */
function checkCurrency(titles: string[], payments: string[][], moneyCols: number[], own: string): void {
  const column = titles.findIndex((title) => /^currency$/i.test(title));
  // In a column such as "Total (AUD)", the amounts are in the business's currency. The currency column may then have
  // the currency of a purchase abroad.
  const isOwn = moneyCols.some((at) => titles[at]?.toLowerCase().includes(`(${own})`));
  const isOther = (code = '') => /^[a-z]{3}$/i.test(code) && code.toLowerCase() !== own;
  if (!isOwn && payments.some((cells) => isOther(cells[column])))
    throw new Refusal('reconcile_currency_mismatch');
}

function questionOn(lines: { cents: number; description: string }[]): DirectionQuestion {
  const samples = (sign: number) =>
    lines
      .filter(({ cents }) => Math.sign(cents) === sign)
      .slice(0, SAMPLES)
      .map(({ cents, description }) => ({ amount: fromCents(cents), description }));
  return { needsDirection: true, positive: samples(1), negative: samples(-1) };
}
