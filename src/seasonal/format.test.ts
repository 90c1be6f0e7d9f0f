import { expect, test } from 'vitest';
import { setClock } from '../../tests/support/clock.ts';
import { daysBetween, shortDate, visitDate } from './format';

test('west of Greenwich a day stays itself, and a moment is on the phone’s day', () => {
  setClock('2026-12-31T20:00[America/Los_Angeles]');
  expect(visitDate('2026-03-05')).toBe('Thu 5 Mar');
  expect(shortDate('2027-03-05')).toBe('5 Mar 2027');
  expect(shortDate('2027-01-01T02:00:00Z')).toBe('31 Dec');
  expect(['2026-02-30', 'May 5', null].map(shortDate)).toEqual(['', '', '']);
  expect(daysBetween('2026-03-07', '2026-03-10T02:00:00Z')).toBe(2);
  expect(daysBetween('2026-03-07', '2026-03-01')).toBe(0);
});
