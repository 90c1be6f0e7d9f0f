import { expect, test } from 'vitest';
import {
  calendarIndexForDate,
  calendarIndexFromOffset,
  calendarMonthDays,
  calendarRangeLabel,
  type CalendarView,
  shiftCalendarDate,
} from './monthGrid';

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

test.each<[string, CalendarView, string, string]>([
  ['2026-10-05', 'week', 'en-US', '5–11 Oct 2026'],
  ['2026-09-28', 'week', 'en-US', '28 Sep – 4 Oct 2026'],
  ['2026-12-29', 'week', 'en-US', '29 Dec 2026 – 4 Jan 2027'],
  ['2026-10-01', 'month', 'es-419', 'octubre 2026'],
  ['soon', 'week', 'en-US', 'soon'],
])('from %s, the %s reads in %s "%s"', (day, view, locale, label) => {
  expect(calendarRangeLabel(day, view, locale)).toBe(label);
});

test.each([
  [-40, 80, 5, 0],
  [120, 80, 5, 2],
  [9000, 80, 5, 4],
  [120, 0, 5, 0],
  [NaN, 80, 5, 0],
  [120, 80, 0, 0],
])('scrolled by %d, with columns of %d and %d of them, the first is %d', (offset, width, length, index) => {
  expect(calendarIndexFromOffset(offset, width, length)).toBe(index);
});

test.each([
  ['2026-03-10', 2, 0],
  ['2026-04-01', 3.6, 2],
  ['', NaN, 0],
])('the place of "%s", or else %d, is %d', (day, fallback, index) => {
  expect(calendarIndexForDate(day, ['2026-03-10', '2026-03-11', '2026-03-12'], fallback)).toBe(index);
});
