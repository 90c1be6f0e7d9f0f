/*
 * Fixes the fees to the cent, along with who bears them, which method a preview assumes and when
 * fees may be passed on. The expected figures are written out, so a changed rate or limit in
 * `fees.ts` shows up here.
 */
import { expect, test } from 'vitest';
import { calculateInvoiceFee, calculateProcessingFee, previewFeeBrand } from './fees.ts';
import { AU_NO_SURCHARGE_FROM_MS, resolvePassFees } from './surcharge.ts';

// At 49.99 the lower fixed part applies: 0.85 + 0.80 = 1.65; at 50 it is 0.85 + 1.30 = 2.15. An
// unknown country gets the AU row but not the Australian ceiling: 3000 by "payto" stops at 19.95 +
// 1.30 = 21.25. " US" isn't trimmed for the row, so it gets AU rates too.
test.each([
  [100, 'card', 'AU', false, 3],
  [49.99, 'card', 'AU', false, 1.65],
  [50, 'card', 'AU', false, 2.15],
  [100, 'payto', 'AU', false, 1.8],
  [1000, 'payto', 'au', false, 4],
  [100, 'payto', 'AU', true, 1.3],
  [1000, 'payto', 'AU', true, 3.5],
  [40, 'card', 'AU', true, 0.98],
  [100, 'card', 'US', true, 3.2],
  [1000, 'us_bank_account', 'US', false, 6],
  [100, 'au_becs_debit', 'US', false, 1.8],
  [100, undefined, 'GB', false, 2.5],
  [1000, 'bacs_debit', 'GB', false, 3],
  [100, 'card', 'NZ', false, 3.7],
  [100, 'acss_debit', 'CA', false, 2],
  [3000, 'payto', undefined, false, 21.25],
  [100, 'card', ' US', false, 3],
  [-5, 'card', 'AU', false, 0],
])('%s by %s in %s, waiver %s, costs the business %s', (amount, method, country, waiver, fee) => {
  expect(calculateInvoiceFee(amount, false, method, country, waiver).fee).toBe(fee);
  expect(calculateProcessingFee(amount, false, method, country, waiver).fee).toBe(fee);
});

// A fee passed on is divided by what the percentage leaves: 3 / 0.983 = 3.05.
test.each([
  [100, true, 'card', 'AU', { fee: 3.05, clientPays: 103.05, operatorReceives: 100 }],
  [100, null, 'card', 'US', { fee: 4.02, clientPays: 104.02, operatorReceives: 100 }],
  [1000, true, 'payto', 'AU', { fee: 4, clientPays: 1004, operatorReceives: 1000 }],
  [0.5, false, 'card', 'AU', { fee: 0.81, clientPays: 0.5, operatorReceives: -0.31 }],
])('who pays what of %s, passed on: %s, by %s in %s', (amount, passFees, method, country, expected) => {
  expect(calculateInvoiceFee(amount, passFees, method, country)).toEqual(expected);
});

// Null means passed on, just like true; only `false` charges the business.
test('a fee that the client carried cost the business nothing', () => {
  expect(calculateProcessingFee(100, null, 'card', 'AU')).toEqual({ fee: 0, net: 100 });
  expect(calculateProcessingFee(100, false, 'card', 'AU')).toEqual({ fee: 3, net: 97 });
});

test.each([
  [true, 'AU', 'card', 'payto'],
  [true, 'AU', 'au_becs_debit', 'au_becs_debit'],
  [true, 'US', 'card', 'card'],
  [false, 'AU', undefined, undefined],
])('the preview with cards off: %s, in %s, for a saved %s', (cardsOff, country, brand, expected) => {
  expect(previewFeeBrand(cardsOff, country, brand)).toBe(expected);
});

// `false` is a choice and ends the search, while null moves on to the next one. The ban includes
// its first millisecond.
test.each([
  [{}, true],
  [{ invoiceOverride: false, jobOverride: true }, false],
  [{ jobOverride: null, clientPref: true, businessDefault: false }, true],
  [{ clientPref: true, country: 'AU', at: AU_NO_SURCHARGE_FROM_MS - 1 }, true],
  [{ clientPref: true, country: 'AU', at: AU_NO_SURCHARGE_FROM_MS }, false],
])('fees are passed on for %o: %s', (choices, expected) => {
  expect(resolvePassFees(choices)).toBe(expected);
});
