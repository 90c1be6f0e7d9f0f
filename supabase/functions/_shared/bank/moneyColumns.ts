import { toCents } from '../money.ts';
import { parseMoney } from './statementCsv.ts';
import { isMoney } from './statementTable.ts';

// Which columns of a statement hold its payments, and what tells money in from money out. Titles differ from bank to
// bank, so amounts are checked against the running balance, if there is one.

const OUT_TITLE = /debit|withdraw|(?:money|paid|payments?) out|spent|^out$/i;
const IN_TITLE = /credit|deposit|(?:money|paid|payments?) in|received|receipt|^in$/i;
const OUT_MARKER = /^(?:dr?|debit|wdl|withdrawal.*|(?:money|paid) out|out|expense)$/i;
const IN_MARKER = /^(?:cr?|credit|dep|deposit.*|(?:money|paid) in|in|income)$/i;
/** Titles of figures that aren't payments. */
const OTHER_TITLE = /balance|\bbal\b|fee|tax|gst|vat|orig|foreign|account|number|\bid\b/i;
const SAMPLE = 60;
const MOST_FIGURES = 12;
/** A column or rule is accepted if this share of the lines fits it: banks leave lines out, or add some. */
const MOST = 0.8;

type Cells = string[];

interface Reading {
  columns: number[];
  /** Below 0 for money out, 0 where the line doesn't tell. */
  centsIn: (cells: Cells) => number;
  /** Whether titles or words in the file tell money in from money out. */
  isTold: boolean;
}

export interface MoneyColumns extends Reading {
  balanceCol: number | undefined;
  /** If false, the signs may be the wrong way round. */
  isSure: boolean;
}

/** An overdrawn balance can end with "D" or "OD". */
const centsOf = (cell = ''): number => toCents(parseMoney(cell)) * (/\d ?(?:O\/?)?D$/i.test(cell) ? -1 : 1);

/** Figures without decimals can be numbers of accounts, cheques and the like. */
const hasDecimals = (cells: string[]): boolean => cells.some((cell) => /[.,]\d{1,2}0*\D*$/.test(cell));

const markerOf = (cell = ''): number => (OUT_MARKER.test(cell) ? -1 : IN_MARKER.test(cell) ? 1 : 0);

/** Finds the columns with the payments, and how the file tells money in from money out. Null if they can't be read. */
export function findMoneyColumns(
  titles: string[],
  payments: Cells[],
  columns: number[],
): MoneyColumns | null {
  const sample = payments.slice(0, SAMPLE);
  const filled = (column: number) => sample.flatMap((cells) => cells[column] || []);
  const isMostly = (column: number, test: (cell: string) => boolean) =>
    filled(column).filter(test).length >= filled(column).length * MOST;
  const figures = columns.filter((column) => isMostly(column, isMoney));
  const markers = columns.filter((column) => filled(column).length && filled(column).every(markerOf));
  const used = figures
    .filter((column) => filled(column).some(centsOf))
    .sort((a, b) => likelihoodOf(titles[b]) - likelihoodOf(titles[a]));
  if (used.length > MOST_FIGURES) return null;
  const isFull = (column: number) => filled(column).length >= sample.length * MOST;
  // A line without an amount holds only what the bank charged.
  const amountCol = used.find((column) => likelihoodOf(titles[column]) > 0 && isFull(column));
  const hasAmount = (cells: Cells) => amountCol === undefined || centsOf(cells[amountCol]) !== 0;

  const pairs = separateColumns(titles, sample.filter(hasAmount), figures);
  const singles = used.flatMap((column) => singleColumn(column, filled(column), sample, markers));
  const readings = [...pairs, ...singles].sort((a, b) => Number(b.isTold) - Number(a.isTold));

  const isExact = (column: number) => hasDecimals(filled(column));
  // Invoice numbers grow like a balance, but have no cents where the amounts do.
  const growing = used.filter((column) => isFull(column) && (isExact(column) || !used.some(isExact)));
  const balances = growing.flatMap((balanceCol) => {
    const isMarked = markers.includes(balanceCol + 1);
    const marked = (cells: Cells) => centsOf(cells[balanceCol]) * markerOf(cells[balanceCol + 1]);
    const plain = (cells: Cells) => centsOf(cells[balanceCol]);
    // The newest payment can stand first or last.
    return [...(isMarked ? [marked] : []), plain].flatMap((balanceIn) =>
      [1, -1].map((step) => ({
        balanceCol,
        changes: sample.map((cells, at) => {
          const before = sample[at - step];
          return before && hasAmount(cells) ? balanceIn(cells) - balanceIn(before) : 0;
        }),
      })),
    );
  });
  const proofs = readings.flatMap((reading) =>
    balances
      .filter(({ balanceCol }) => !reading.columns.includes(balanceCol))
      .map(({ balanceCol, changes }) => {
        const known = changes.filter(Boolean).length || 1;
        const share = (sign: number) =>
          changes.filter((change, at) => change && change === sign * reading.centsIn(sample[at]!)).length /
          known;
        return { ...reading, balanceCol, grows: share(1), shrinks: share(-1) };
      })
      .filter(({ grows, shrinks }) => grows + shrinks >= MOST),
  );
  const hasOut = ({ centsIn }: Reading) => sample.some((cells) => centsIn(cells) < 0);
  // If titles or words such as "CR" tell money in from money out (`isTold`), we trust them. The balance may still seem
  // to fall when money comes in, as an overdrawn balance may have no minus. But if it falls with only some incoming
  // payments, a word such as "CR" belongs to the balance, not to the amount.
  const proven =
    proofs.find(
      ({ isTold, columns: { length }, grows, shrinks }) => isTold && (length > 1 || !grows || !shrinks),
    ) ?? proofs.find((proof) => proof.grows >= MOST && (!proof.shrinks || hasOut(proof)));
  if (proven) {
    // Bookkeepers call money that comes into the bank account a debit.
    const isLedger =
      proven.columns.some((column) => /^debit/i.test(titles[column] ?? '')) &&
      !proofs.some(({ columns, grows }) => columns === proven.columns && grows);
    return { ...proven, isSure: !isLedger };
  }
  const open = proofs.find((proof) => !proof.isTold && (proof.shrinks >= MOST || hasOut(proof)));
  if (open) return { ...open, isSure: false };
  if (proofs.length) return null;

  const likely = likeliest(titles, used.filter(isFull), filled);
  // A file without titles may have two columns of which each line fills only one. These are then money out and money
  // in, and a column that is always filled is the balance.
  const arePairsLikely = likely === undefined || !titles.length;
  const reading = readings.find(({ isTold, columns }) =>
    columns.length > 1 ? isTold || arePairsLikely : columns[0] === likely,
  );
  return reading ? { ...reading, balanceCol: undefined, isSure: reading.isTold } : null;
}

/** Separate columns for money out and money in. */
function separateColumns(titles: string[], sample: Cells[], figures: number[]): Reading[] {
  const isOut = (column: number) => OUT_TITLE.test(titles[column] ?? '');
  const isIn = (column: number) => IN_TITLE.test(titles[column] ?? '');
  const pairs = figures.flatMap((first, at) =>
    figures.slice(at + 1).flatMap((second) => {
      const amounts = sample.map((cells) => [centsOf(cells[first]), centsOf(cells[second])]);
      const parted = amounts.filter(([a, b]) => !a !== !b);
      const isNamed = (isOut(first) && isIn(second)) || (isOut(second) && isIn(first));
      const hasBoth = parted.some(([a]) => a) && parted.some(([, b]) => b);
      if (parted.length < sample.length * (isNamed ? 0.5 : MOST) || !(isNamed || hasBoth)) return [];
      const [outCol, inCol] = isOut(second) || isIn(first) ? [second, first] : [first, second];
      // Some banks put a minus before money in.
      const received = sample.map((cells) => centsOf(cells[inCol])).filter(Boolean);
      const sign = received.length > 1 && received.every((cents) => cents < 0) ? -1 : 1;
      const centsIn = (cells: Cells) => {
        const [paidOut, paidIn] = [centsOf(cells[outCol]), sign * centsOf(cells[inCol])];
        return paidOut && paidIn ? 0 : paidIn || -Math.abs(paidOut);
      };
      const fit = parted.length + (isNamed ? sample.length : 0);
      return { columns: [first, second], isTold: isOut(outCol) || isIn(inCol), centsIn, fit };
    }),
  );
  // An empty column called "Receipt", or the numbers of cheques, can look like money out or in. So the pair that fits
  // best comes first.
  return pairs.sort((a, b) => b.fit - a.fit);
}

/** One column for money out and in, told apart by a sign, by a word in another column, or by "CR" on money in. */
function singleColumn(column: number, filled: string[], sample: Cells[], markers: number[]): Reading[] {
  const columns = [column];
  const plain = (cells: Cells) => centsOf(cells[column]);
  if (filled.some((cell) => centsOf(cell) < 0)) {
    const isTold = markers.some(
      (marker) =>
        sample.filter((cells) => plain(cells) * markerOf(cells[marker]) > 0).length >= filled.length * MOST,
    );
    return [{ columns, isTold, centsIn: plain }];
  }
  const isCredit = (cell = '') => /cr$/i.test(cell);
  if (filled.some(isCredit) && !filled.every(isCredit))
    return [
      { columns, isTold: true, centsIn: (cells) => (isCredit(cells[column]) ? plain(cells) : -plain(cells)) },
    ];
  const marked = markers.map((marker) => ({
    columns,
    isTold: true,
    centsIn: (cells: Cells) => Math.abs(plain(cells)) * markerOf(cells[marker]),
  }));
  return [...marked, { columns, isTold: false, centsIn: plain }];
}

const likelihoodOf = (title = '') => (/^amount$/i.test(title) ? 1 : OTHER_TITLE.test(title) ? -1 : 0);

/** The column that probably holds the payments. Fees are smaller. */
function likeliest(
  titles: string[],
  full: number[],
  filled: (column: number) => string[],
): number | undefined {
  const payments = full.filter((column) => likelihoodOf(titles[column]) >= 0);
  const exact = payments.filter((column) => hasDecimals(filled(column)));
  const likely = exact.length ? exact : payments;
  // Without titles, the first of these columns is taken, as the balance comes last.
  if (!titles.length || likelihoodOf(titles[likely[0] ?? -1]) > 0) return likely[0];
  const total = (column: number) => filled(column).reduce((sum, cell) => sum + Math.abs(centsOf(cell)), 0);
  return likely.sort((a, b) => total(b) - total(a))[0];
}
