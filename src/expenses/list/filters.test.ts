import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedTzid } from '@/core/identity';
import { anExpense } from '../../../tests/support/records';
import { ANY_CATEGORY, type ExpenseFilters, filterExpenses, UNCATEGORISED } from './filters';

const JULY = 7;

beforeEach(() => {
  // Already the 16th in Sydney.
  vi.useFakeTimers({ now: new Date('2026-02-15T20:00:00Z') });
  setCachedTzid('Australia/Sydney');
});
afterEach(() => {
  setCachedTzid(null);
  vi.useRealTimers();
});

const passes = (filters: Partial<ExpenseFilters>, fields: Parameters<typeof anExpense>[0]) =>
  filterExpenses([anExpense(fields)], { period: 'all', category: ANY_CATEGORY, search: '', ...filters }, JULY)
    .length === 1;

test.each([
  ['30days', '2026-01-17', '2026-01-18'],
  ['30days', '2026-02-17', '2026-02-16'],
  ['this_fy', '2025-06-30', '2025-07-01'],
  ['last_fy', '2025-07-01', '2025-06-30'],
  ['q3', '2026-04-01', '2026-03-31'],
  ['q3', '2025-12-31', '2026-01-01'],
] as const)('%s leaves %s out and has %s', (period, out, within) => {
  expect(passes({ period }, { date_incurred: out })).toBe(false);
  expect(passes({ period }, { date_incurred: within })).toBe(true);
});

test.each([
  [UNCATEGORISED, null, true],
  [UNCATEGORISED, '', true],
  [UNCATEGORISED, 'travel', false],
  ['travel', 'travel', true],
  ['travel', null, false],
])('the filter "%s" and the category %j: %s', (category, stored, expected) => {
  expect(passes({ category }, { category: stored })).toBe(expected);
});

test.each([
  [' MOWERS & equip ', {}, true], // the category's name
  ['12.5', { amount: 12.5 }, true],
  ['.50', { amount: 12.5 }, true],
  ['0.00', { amount: null }, false],
  ['greenline', { vendor: 'Greenline Mowers' }, true],
  ['gadgets', { category: 'gadgets' }, true], // one that this version doesn't know
  ['  ', {}, true],
  ['paint', {}, false],
])('a search for "%s" in %j: %s', (search, fields, expected) => {
  expect(passes({ search }, fields)).toBe(expected);
});
