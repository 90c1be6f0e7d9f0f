import { daysBetween } from '../businessDay.ts';
import { canBeBankFee } from './differences.ts';
import { faceOf } from './payable.ts';
import type { Payable } from './types.ts';

// An invoice can count as paid though a part is missing. That part may come later, as a payment of its own.

const LATER_DAYS = 31;

/** Whether a missing part may still come. A small one is the bank's fee. */
export const wasPaidShort = (invoice: Payable): boolean =>
  invoice.receivedCents !== undefined && !canBeBankFee(invoice.receivedCents, faceOf(invoice));

export function isMissingPart(
  cents: number,
  date: string,
  invoice: Payable,
  paidDate: string | null | undefined,
): boolean {
  if (!paidDate || !wasPaidShort(invoice) || cents !== faceOf(invoice) - invoice.receivedCents!) return false;
  const days = daysBetween(paidDate, date);
  return days >= 0 && days <= LATER_DAYS;
}
