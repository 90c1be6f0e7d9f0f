import type { TaxSplit } from './tax.ts';

/** Doesn't round, so that many amounts can be summed. Round what you show. */
export function calculateTaxAmounts(
  amount: number,
  isIncluded: boolean,
  isRegistered: boolean,
  rate = 0.1,
): Omit<TaxSplit, 'secondaryTax'> {
  if (!isRegistered) return { subtotal: amount, gst: 0, total: amount };
  const gst = isIncluded ? (amount * rate) / (1 + rate) : amount * rate;
  return isIncluded
    ? { subtotal: amount - gst, gst, total: amount }
    : { subtotal: amount, gst, total: amount + gst };
}
