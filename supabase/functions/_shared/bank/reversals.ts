import { daysAfter } from '../businessDay.ts';
import type { StoredLine } from './feedState.ts';
import { strongReferences } from './invoiceReferences.ts';
import { payerKey } from './payerKeys.ts';

const REVERSAL = /\b(?:REVERSAL|REVERSED|DISHONOU?R(?:ED)?|RETURN(?:ED)?|CHARGE ?BACK)\b/i;
/** The bank's own fees, also for a payment that it returned. A "charge back" is no fee. */
const FEE = /\b(?:FEES?|CHGS?|CHARGES?(?!\W*BACK))\b/i;
const REVERSAL_DAYS = 30;

type Line = Pick<
  StoredLine,
  'id' | 'connection_id' | 'description' | 'amount_cents' | 'status' | 'posted_on'
>;

/**
 * The ids of the deposits that the bank took back. Some banks mark the deposit itself, others book a withdrawal of the
 * same amount. `lines` are newest first.
 */
export function reversedIn(lines: Line[]): Set<string> {
  const reversed = new Set(lines.filter(({ status }) => status === 'void').map(({ id }) => id));
  const reversals = lines.filter(isReversal);
  const amounts = new Set(reversals.map(({ amount_cents }) => -amount_cents));
  // Each deposit is read once, as a statement can have thousands of reversals.
  const deposits = lines
    .filter(({ status, amount_cents }) => status === 'posted' && amounts.has(amount_cents))
    .map((line) => ({ ...line, ...namedIn(line) }));
  for (const reversal of reversals) {
    const { amount_cents, connection_id, posted_on } = reversal;
    const since = daysAfter(posted_on!, -REVERSAL_DAYS);
    const possible = deposits.filter(
      (deposit) =>
        deposit.amount_cents === -amount_cents &&
        deposit.connection_id === connection_id &&
        deposit.posted_on &&
        deposit.posted_on >= since &&
        deposit.posted_on <= posted_on! &&
        !reversed.has(deposit.id),
    );
    const meant = possible.length > 1 ? meantBy(reversal, possible) : possible[0];
    if (meant) reversed.add(meant.id);
  }
  return reversed;
}

const isReversal = ({ amount_cents, status, posted_on, description }: Line): boolean =>
  amount_cents < 0 &&
  status === 'posted' &&
  !!posted_on &&
  REVERSAL.test(description) &&
  !FEE.test(description);

interface Named {
  numbers: number[];
  payer: string;
}

const namedIn = ({ description }: Line): Named => ({
  numbers: strongReferences(description),
  // The key of "INV601" still has "INV".
  payer: payerKey(description.replace(REVERSAL, ' ')).replace(/ ?\bINV(?:OICE)?\b/g, ''),
});

/** The deposit with the same invoice number, or else the last one of the payer whom the reversal names. */
function meantBy<Deposit extends Named>(reversal: Line, deposits: Deposit[]): Deposit | undefined {
  const { numbers, payer } = namedIn(reversal);
  const quoted = deposits.find((one) => one.numbers.some((number) => numbers.includes(number)));
  if (quoted) return quoted;
  const [last, ...others] = deposits.filter((one) => payer.includes(one.payer || '?'));
  return others.every((other) => other.payer === last!.payer) ? last : undefined;
}
