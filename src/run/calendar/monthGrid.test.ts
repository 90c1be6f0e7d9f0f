import { expect, test } from 'vitest';
import { calendarMonthDays, type CalendarView, shiftCalendarDate } from './monthGrid';

test.each<[string, number, CalendarView, string]>([
  ['2026-03-10', -1, 'week', '2026-03-03'],
  ['2026-01-31', 1, 'month', '2026-02-28'],
  ['2026-12-31', 2, 'month', '2027-02-28'],
  ['soon', 1, 'month', 'soon'],
])('%s and %i %s is %s', (day, steps, view, expected) => {
  expect(shiftCalendarDate(day, steps, view)).toBe(expected);
});

test.each([
  ['four weeks that begin on a Monday', '2027-02-17', 28, '2027-02-01', '2027-02-28'],
  ['a month that begins on a Sunday', '2026-03-31', 42, '2026-02-23', '2026-04-05'],
  ['no day', '2026-02-30', 0, undefined, undefined],
])('the weeks of %s', (_case, day, count, first, last) => {
  const days = calendarMonthDays(day);
  expect([days.length, days[0], days.at(-1)]).toEqual([count, first, last]);
});
