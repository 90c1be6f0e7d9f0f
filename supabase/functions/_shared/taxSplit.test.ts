/*
 * Checks both ways to split off tax: `splitTax` rounds to cents, `calculateTaxAmounts` doesn't.
 */
import { expect, test } from 'vitest';
import { splitTax } from './tax.ts';
import { calculateTaxAmounts } from './taxSplit.ts';

// In the second row, 99.99 / 1.2 = 83.325 and the tax of 16.665 becomes 16.67. The subtotal is
// what remains, 83.32, so the parts add up to the total.
test.each([
  [115, 0.1, 0.05, true, { subtotal: 100, gst: 10, secondaryTax: 5, total: 115 }],
  [99.99, 0.2, 0, true, { subtotal: 83.32, gst: 16.67, secondaryTax: 0, total: 99.99 }],
  [33.33, 0.1, 0, false, { subtotal: 33.33, gst: 3.33, secondaryTax: 0, total: 36.66 }],
])('%s at %s and %s, tax included: %s', (amount, rate, secondRate, isIncluded, expected) => {
  expect(splitTax(amount, rate, secondRate, isIncluded)).toEqual(expected);
});

test('tax amounts stay unrounded, and an unregistered business has none', () => {
  expect(calculateTaxAmounts(60, true, true).gst).toBeCloseTo(60 / 11, 10);
  expect(calculateTaxAmounts(60, false, true, 0.2)).toEqual({ subtotal: 60, gst: 12, total: 72 });
  expect(calculateTaxAmounts(110, true, false)).toEqual({ subtotal: 110, gst: 0, total: 110 });
});
