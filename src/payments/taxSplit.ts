import { round2Money } from '@/core/money';

export interface TaxSplit {
  /** Before tax. */
  subtotal: number;
  /** The country's own tax, whatever it is called there. */
  gst: number;
  secondaryTax: number;
  total: number;
}

/** Rates are fractions. Both taxes are taken on the same amount, neither on the other. */
export function splitTax(amount: number, rate: number, secondRate: number, isIncluded: boolean): TaxSplit {
  const base = round2Money(amount);
  const beforeTax = isIncluded ? amount / (1 + rate + secondRate) : amount;
  const gst = round2Money(beforeTax * rate);
  const secondaryTax = round2Money(beforeTax * secondRate);
  return isIncluded
    ? { subtotal: round2Money(base - gst - secondaryTax), gst, secondaryTax, total: base }
    : { subtotal: base, gst, secondaryTax, total: round2Money(base + gst + secondaryTax) };
}

/** Unrounded, for sums over many amounts: round what is shown. */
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
