import { daysBetween } from '../businessDay.ts';
import type { StoredLine } from './feedState.ts';
import { strongReferences } from './invoiceReferences.ts';
import { payerKey } from './payerKeys.ts';

const REVERSAL = /\b(?:REVERSAL|REVERSED|DISHONOU?R(?:ED)?|RETURN(?:ED)?)\b/i;
/** What the bank takes for itself, also for a payment that it returned. A "charge back" is no charge. */
const FEE = /\b(?:FEES?|CHGS?|CHARGES?(?!\W*BACK))\b/i;
const REVERSAL_DAYS = 30;

type Line = Pick<
  StoredLine,
  'id' | 'connection_id' | 'description' | 'amount_cents' | 'status' | 'posted_on'
>;

/**
 * The deposits that the bank took back, by id. Some banks say so of the line itself. Others book a withdrawal of the
 * same amount. `lines` are newest first.
 */
export function reversedIn(lines: Line[]): Set<string> {
  const reversed = new Set(lines.filter(({ status }) => status === 'void').map(({ id }) => id));
  for (const reversal of lines) {
    const { description } = reversal;
    if (reversal.amount_cents >= 0 || reversal.status !== 'posted') continue;
    if (!REVERSAL.test(description) || FEE.test(description)) continue;
    const deposits = lines.filter(({ id, connection_id, amount_cents, status, posted_on }) => {
      const days = posted_on && reversal.posted_on ? daysBetween(posted_on, reversal.posted_on) : -1;
      return (
        amount_cents === -reversal.amount_cents &&
        connection_id === reversal.connection_id &&
        status === 'posted' &&
        days >= 0 &&
        days <= REVERSAL_DAYS &&
        !reversed.has(id)
      );
    });
    const meant = deposits.length > 1 ? meantBy(reversal, deposits) : deposits[0];
    if (meant) reversed.add(meant.id);
  }
  return reversed;
}

/** The one with the same invoice number, or else the last one of the payer whom the reversal names. */
function meantBy({ description }: Line, deposits: Line[]): Line | undefined {
  const numbers = strongReferences(description);
  const quoted = deposits.find((one) => strongReferences(one.description).some((n) => numbers.includes(n)));
  if (quoted) return quoted;
  const [last, ...others] = deposits.filter((one) =>
    payerOf(description).includes(payerOf(one.description) || '?'),
  );
  const isSamePayer = (other: Line) => payerOf(other.description) === payerOf(last!.description);
  return others.every(isSamePayer) ? last : undefined;
}

/** "INV601" leaves its letters in the key. */
const payerOf = (description: string) => payerKey(description).replace(/ ?\bINV(?:OICE)?\b/g, '');
