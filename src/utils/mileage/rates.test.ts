/*
 * Checks the bundled mileage rates against the backend's table, and how a rate, its label and its
 * tax year are found for a day. Only the first test needs the backend; the others call the
 * functions with fixed values.
 */
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import {
  BUNDLED_MILEAGE_RATES,
  currentMileageTaxYear,
  effectiveRates,
  mileageTaxYear,
  normaliseRates,
  rateForDate,
  rateLabel,
} from './rates';

const backend = freshBackend();

test('the backend has all rates that the app was built with', async () => {
  // The table may hold newer rates as well, but a bundled one that differs in any field fails the
  // test.
  const { data } = await (await backend.clientFor('crew')).from('mileage_rates').select().throwOnError();
  expect(normaliseRates(data)).toEqual(expect.arrayContaining([...BUNDLED_MILEAGE_RATES]));
});

test.each([
  ['US', '2024-12-31', undefined],
  ['US', '2025-01-01', '70¢/mi'],
  ['US', '2025-12-31', '70¢/mi'],
  ['US', '2026-01-01', '72.5¢/mi'],
  ['US', '2026-07-01', '76¢/mi'],
  ['US', '2027-01-01', undefined],
  ['AU', '2024-06-30', undefined],
  ['AU', '2025-06-30', '88¢/km'],
  ['AU', '2026-06-30', '88¢/km'],
  ['AU', '2026-07-01', '91¢/km'],
  ['AU', '2027-07-01', undefined],
])('the published rate of %s on %s is %s', (country, day, published) => {
  // The Australian rates are held in cents per mile: 141.62 / 1.609344 is about 87.999, which must
  // be shown as 88.
  const rate = rateForDate(BUNDLED_MILEAGE_RATES, country, day);
  expect(rate ? rateLabel([rate.cents_per_mile], country === 'US' ? 'mi' : 'km') : undefined).toBe(published);
});

test("the backend's rates of a country replace all of the app's, and those that can't be read are dropped", () => {
  const row = { country: 'US', from_date: '2026-07-01', cents_per_mile: '80.5' };
  // Only the last row is valid. Its text '80.5' becomes a number, and its absent source an empty
  // string.
  const rates = normaliseRates([
    { ...row, cents_per_mile: 0 },
    { ...row, cents_per_mile: 'free' },
    { ...row, from_date: '2026-7-1' },
    null,
    row,
  ]);
  expect(rates).toEqual([{ ...row, cents_per_mile: 80.5, source_url: '' }]);
  expect(effectiveRates(rates, 'US')).toEqual(rates);
  // One backend rate is enough to shut out the bundled ones, so June doesn't fall back to 72.5.
  expect(rateForDate(effectiveRates(rates, 'US'), 'US', '2026-06-30')).toBeNull();
  expect(effectiveRates(rates, 'AU')).toHaveLength(3);
});

test('tax years', () => {
  expect(mileageTaxYear('US', 2025)).toEqual({ start: '2025-01-01', end: '2025-12-31', label: '2025' });
  expect(mileageTaxYear('AU', 2099)).toEqual({ start: '2099-07-01', end: '2100-06-30', label: '2099/00' });
  // The range is 1900 to 9998, as a tax year that began in 9999 would end in a five-digit year.
  for (const year of [1899, 9999, 2025.5]) {
    expect(() => mileageTaxYear('AU', year)).toThrow('mileage_invalid_year');
  }
  expect(currentMileageTaxYear('AU', '2026-06-30')).toBe(2025);
  expect(currentMileageTaxYear('AU', '2026-07-01')).toBe(2026);
  expect(currentMileageTaxYear('US', '2026-06-30')).toBe(2026);
  // The first day is well formed but doesn't exist; the second lacks its zeros.
  for (const day of ['2026-02-30', '2026-2-3']) {
    expect(() => currentMileageTaxYear('AU', day)).toThrow('mileage_invalid_date');
  }
});
