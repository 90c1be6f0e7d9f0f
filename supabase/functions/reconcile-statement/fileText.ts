import { statementReferences } from '../_shared/bank/invoiceReferences.ts';
import {
  type DateOrder,
  parseDateCell,
  parseMoney,
  type StatementLine,
} from '../_shared/bank/statementCsv.ts';
import { fromCents, toCents } from '../_shared/money.ts';

// What a model answers for a PDF or photo: the lines that it was asked for, or the printed text.

interface Labelled {
  /** In capitals. */
  currency?: string;
  /** The printed total of the payments. */
  totalCents?: number;
}

export interface StatementFields extends Labelled {
  document: 'statement';
  credits: StatementLine[];
  withdrawals: StatementLine[];
  /** How many lines don't tell whether money came in or went out. */
  skipped: number;
  period: (string | null)[];
}

export interface RemittanceFields extends Labelled {
  document: 'remittance';
  lines: { number: number; amount: number; description: string }[];
  payer?: string;
  reference?: string;
  date: string | null;
}

/** Far more characters than a file with 250 payments has. */
const MOST_CHARACTERS = 200_000;

const DATE =
  /\d{4}-\d\d-\d\d|\d{1,2}[/.-]\d{1,2}[/.-]\d{2,4}|\d{1,2}[ -][a-z]{3,9}\.?[ -]\d{4}|[a-z]{3,9}\.? \d{1,2},? \d{4}/i;
const AMOUNT = /^[-+(\u2212]?[$£€]?-?[\d,]+\.\d\d(?:-|\)|CR|DR)?$/i;
/** The AI model that reads a PDF or photo may write a deposit without cents at the end of a line, such as "+95". */
const ROUND_DEPOSIT = /^\+[$£€]?\d{1,3}(?:,?\d{3})?(?:\.\d)?$/;
const BALANCE =
  /\b(?:opening|closing|previous|start(?:ing)?|end(?:ing)?) balance\b|\b(?:brought|carried) forward\b/i;
const FIRST_BALANCE = /\b(?:opening|previous|start(?:ing)?) balance\b|\bbrought forward\b/i;
const TOTAL_IN =
  /\btotal (?:of )?(?:credits?|deposits?|money in|paid in|payments in|received)\b|\b(?:credits?|deposits?) total\b/i;
const REMITTANCE = /\bremittance advice\b|^\W*remittance\W*$/i;
const PAID_ON = /^(?:(?:payment |remittance )?date|(?:date )?paid)\b/i;
const TOTAL_PAID = /\btotal\b|\b(?:amount|payment) (?:paid|amount|total)\b/i;

export function parseModelAnswer(text: string, order: DateOrder): StatementFields | RemittanceFields {
  const lines = text
    .slice(0, MOST_CHARACTERS)
    .split(/[\r\n\f]+/)
    .map((line) => line.trim())
    .filter(Boolean);
  const labelled = (label: RegExp) => lines.map((line) => label.exec(line)?.[1]?.trim()).find(Boolean);
  const currency = labelled(/^currency:? ([a-z]{3})$/i)?.toUpperCase();
  const document = labelled(/^document: (\w+)/i)?.toLowerCase();
  const isRemittance = document ? document === 'remittance' : lines.some((line) => REMITTANCE.test(line));
  if (!isRemittance) {
    const period = (labelled(/^period:(.+)/i) ?? '').split(' to ').map((day) => parseDateCell(day, order));
    return { ...readStatement(lines, order), document: 'statement', currency, period };
  }
  return {
    ...readRemittance(lines),
    document: 'remittance',
    currency,
    payer: labelled(/^(?:payer|paid by|from):? (.+)/i),
    reference: labelled(/^(?:payment )?ref(?:erence)?(?: no\.?| number)?:? (.+)/i),
    date:
      lines
        .filter((line) => PAID_ON.test(line))
        .map((line) => parseDateCell(DATE.exec(line)?.[0] ?? '', order))
        .find(Boolean) ?? null,
  };
}

interface Amount {
  cents: number;
  /** Whether money came in. Undefined if the amount doesn't tell. */
  isIn?: boolean;
}

/** The words of a line, and the amounts at its end: "K HALE 165.00 1,165.00 CR". */
function cellsOf(line: string): { words: string; amounts: Amount[] } {
  const words = line.split(/\s+/);
  const amounts: Amount[] = [];
  let mark = '';
  while (words.length) {
    const word = words.at(-1)!;
    if (/^(?:CR|DR|[$£€])$/i.test(word)) {
      mark = word;
    } else if (AMOUNT.test(word) || (!amounts.length && ROUND_DEPOSIT.test(word))) {
      const marked = word + mark;
      mark = '';
      const cents = toCents(parseMoney(marked));
      const isIn = cents < 0 ? false : /^\+|CR$/i.test(marked) || undefined;
      amounts.unshift({ cents: Math.abs(cents), isIn });
      // Only a payment has a plus. What stands before it is text.
      if (word.startsWith('+')) return { words: words.slice(0, -1).join(' '), amounts };
    } else break;
    words.pop();
  }
  return { words: words.join(' '), amounts };
}

/** The first amount that follows the label. */
function amountOf(label: RegExp, lines: string[]): number | undefined {
  const amounts = lines.flatMap((line) => {
    const found = label.exec(line);
    return found
      ? (line
          .slice(found.index)
          .split(/\s+/)
          .find((word) => AMOUNT.test(word)) ?? [])
      : [];
  });
  return amounts.length ? toCents(parseMoney(amounts[0])) : undefined;
}

interface Payment extends Amount {
  date: string;
  description: string;
  balance?: number;
}

function readStatement(lines: string[], order: DateOrder) {
  const payments = lines.flatMap((line) => paymentIn(line, order));
  const totalIn = amountOf(TOTAL_IN, lines);
  noteGrowth(payments, amountOf(FIRST_BALANCE, lines));

  const sumOf = (some: Payment[]) => some.reduce((sum, { cents }) => sum + cents, 0);
  const unsure = payments.filter(({ isIn }) => isIn === undefined);
  const isSigned = payments.every(({ balance }) => balance === undefined) && unsure.length < payments.length;
  // Payments without a sign are deposits if withdrawals have a minus, or if the printed total fits.
  if ((isSigned && payments.every(({ isIn }) => !isIn)) || totalIn === sumOf(payments.filter(isNotOut)))
    for (const payment of unsure) payment.isIn = true;

  const linesOf = (some: Payment[]): StatementLine[] =>
    some.map(({ date, cents, description }) => ({ date, description, amount: fromCents(cents) }));
  return {
    credits: linesOf(payments.filter(({ isIn, cents }) => isIn && cents > 0)),
    withdrawals: linesOf(payments.filter(({ isIn }) => isIn === false)),
    skipped: payments.filter(({ isIn }) => isIn === undefined).length,
    totalCents: totalIn ?? amountOf(/^total:/i, lines),
  };
}

const isNotOut = ({ isIn }: Amount) => isIn !== false;

function paymentIn(line: string, order: DateOrder): Payment[] {
  const found = DATE.exec(line);
  const date = found?.index === 0 ? parseDateCell(found[0], order) : null;
  if (!date || BALANCE.test(line)) return [];
  const { words, amounts } = cellsOf(line.slice(found![0].length).trim());
  const last = amounts.at(-1);
  // Statements with a column for each direction may print 0.00 in the other.
  const paid = amounts.length > 1 ? amounts.slice(0, -1).find(({ cents }) => cents) : last;
  if (!last || !paid) return [];
  const balance = amounts.length > 1 ? (last.isIn === false ? -last.cents : last.cents) : undefined;
  return [{ ...paid, date, description: words, balance }];
}

/** Sets `isIn` where the balance tells: money that came in makes it grow. */
function noteGrowth(payments: Payment[], opening: number | undefined): void {
  const isNewestFirst = (payments[0]?.date ?? '') > (payments.at(-1)?.date ?? '');
  let before = opening;
  for (const payment of isNewestFirst ? payments.toReversed() : payments) {
    const { balance, cents } = payment;
    if (balance === undefined) continue;
    if (before !== undefined && Math.abs(balance - before) === cents) payment.isIn = balance > before;
    before = balance;
  }
}

function readRemittance(lines: string[]) {
  const total = lines.findLast((line) => TOTAL_PAID.test(line) && cellsOf(line).amounts.length);
  return {
    totalCents: total === undefined ? undefined : cellsOf(total).amounts.at(-1)!.cents,
    lines: lines.flatMap((line) => {
      const { words, amounts } = cellsOf(line);
      const paid = amounts.at(-1);
      const [number = Number(/^\W*(\d{1,9})\b(?![/.-]\d)/.exec(words)?.[1])] = statementReferences(words);
      if (!paid?.cents || paid.isIn === false || !Number.isSafeInteger(number) || line === total) return [];
      return [{ number, amount: fromCents(paid.cents), description: words.replace(/\s+/g, ' ') }];
    }),
  };
}
