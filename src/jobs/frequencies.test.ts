import { expect, test } from 'vitest';
import { FREQUENCY_DAYS, normalizeFrequency } from './frequencies';

test.each([
  [' Weekly ', 'Weekly'],
  ['Monthly', 'Monthly (4w)'],
  ['Every 4 Weeks', 'Monthly (4w)'],
  ['3 Weeks', '3 Weekly'],
  ['Bi-Monthly', 'Bi-Monthly (8w)'],
  ['6 Monthly', '6 Months'],
  ['weekly', null],
  ['', null],
  [null, null],
])('%j is stored as %j', (stored, name) => {
  expect(normalizeFrequency(stored)).toBe(name);
});

test('a month has four weeks once its name is normalised', () => {
  expect([FREQUENCY_DAYS.Monthly, FREQUENCY_DAYS[normalizeFrequency('Monthly')!]]).toEqual([30, 28]);
});
