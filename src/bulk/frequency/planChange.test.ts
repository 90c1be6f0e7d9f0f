/*
 * Checks the planner from outside: builders make small books and series, `planChange` runs on
 * them, and the dates, day loads and leftovers of the plan are compared. Dates are written as
 * offsets from the book's today, so a weekday can be read from an offset modulo 7. The last test
 * covers the suggested target.
 */
import { expect, test } from 'vitest';
import { getBusinessDateOffset } from '@/core/businessDay';
import { aBook, aCandidate } from '../../../tests/support/frequencyBook.ts';
import { suggestTarget } from './intervals';
import { jobsOnDay, planChange } from './planChange';
import type { FrequencyChangeBook, FrequencyChangeCandidate, FrequencyChangeVisit } from './types';

/** Day 0 is a Sunday. */
const day = (offset: number) => getBusinessDateOffset(aBook().today, offset);

const series = (frequency: string, done: number | null, next: number, fields = {}) =>
  aCandidate({
    frequency,
    last_done_date: done === null ? null : day(done),
    next_date: day(next),
    ...fields,
  });
/**
 * Days -4 and 3 are both Wednesdays, so a target in whole weeks keeps that weekday.
 */
const weekly = (head_job_id: string, fields = {}) => series('Weekly', -4, 3, { head_job_id, ...fields });
const booked = (offset: number, fields: Partial<FrequencyChangeVisit> = {}): FrequencyChangeVisit => ({
  date: day(offset),
  head_job_id: null,
  assigned_to: null,
  helper_id: null,
  minutes: 60,
  fixed_start_time: null,
  ...fields,
});
const plan = (
  selected: FrequencyChangeCandidate[],
  target: string,
  book: Partial<FrequencyChangeBook> = {},
  picks = {},
) => planChange(aBook(book), selected, target, 'fit', 'owner', picks);

const FOUR = 'Monthly (4w)';

// The last column lists the first date, then the alternatives. "Spaced out" was done on day -5, so
// 28 days later is day 23, and the weeks before it, 16 and 9, are possible too. "Back to its
// weekday" counts -3 + 14 = 11, then moves to 9, a Tuesday like its anchor on day 2.
test.each([
  ['spaced out', series('Fortnightly', -5, 9), FOUR, 'last_done', [23, 16, 9]],
  ['closer', series(FOUR, -5, 23), 'Fortnightly', 'last_done', [9, 16]],
  ['closer, never done', series(FOUR, null, 23), 'Weekly', 'next_booking', [2]],
  ['overdue', series(FOUR, -26, 23), 'Fortnightly', 'overdue', [2]],
  ['back to its weekday', series(FOUR, -3, 25, { anchor_date: day(2) }), 'Fortnightly', 'last_done', [9, 16]],
  ['on to its weekday', series(FOUR, -8, 23), 'Fortnightly', 'last_done', [9, 16]],
  ['not in whole weeks', series('Weekly', -4, 3), 'Quarterly', 'last_done', [86]],
  ['ending early', series(FOUR, -5, 23, { end_on_date: day(15) }), 'Fortnightly', 'last_done', [9]],
  ['spaced out, never done', series('Weekly', null, 3), FOUR, 'kept', [3]],
  ['due today', series('Weekly', -7, 0), FOUR, 'kept', [0]],
  ['without an interval', series('Monthly', -5, 23), 'Weekly', 'kept', [23]],
  ['closer, skipped once', series(FOUR, -5, 51, { last_off_date: day(23) }), 'Weekly', 'overdue', [30]],
  [
    'never done, skipped once',
    series(FOUR, null, 51, { last_off_date: day(23) }),
    'Weekly',
    'next_booking',
    [30],
  ],
])('the dates of a series that is %s', (_case, candidate, target, basis, options) => {
  expect(plan([candidate], target).items).toMatchObject([{ basis, options: options.map(day) }]);
});

// Quarterly counts 90 days: -4 + 90 = 86 is a Tuesday, which is off here, so the visit moves to
// Wednesday, day 87. The overdue series would be due on day -5; Monday and Tuesday are off, which
// leaves day 3.
test.each([
  ['last_done', series('Weekly', -4, 3), [87]],
  ['overdue', series('6 Months', -95, 85), [3]],
])('a date that is not in whole weeks leaves days off: %s', (basis, candidate, options) => {
  const schedules = [1, 2].map((dow) => ({ dow, active: false, max_minutes: 400 }));
  expect(plan([candidate], 'Quarterly', { schedules }).items).toMatchObject([
    { basis, options: options.map(day) },
  ]);
});

test('series of one person are spread over their weeks, unless the owner picks', () => {
  const three = ['a', 'b', 'c'].map((id) => weekly(id));
  const dates = (picks = {}) =>
    plan(three, '3 Weekly', {}, picks).items.map((it) => [it.plannedDate, it.basis]);
  // Series a takes day 17. For b, day 17 would hold 120 minutes, while day 10 costs 60 + 30 = 90
  // and wins. For c, days 17 and 3 both cost 120, and the first option wins the tie.
  expect(dates()).toEqual([
    [day(17), 'last_done'],
    [day(10), 'evened'],
    [day(17), 'last_done'],
  ]);
  // Day 4 isn't one of b's options, so that pick is ignored and b gets the cheapest date.
  expect(dates({ a: day(3), b: day(4) }).slice(0, 2)).toEqual([
    [day(3), 'chosen'],
    [day(17), 'last_done'],
  ]);
});

test('keeping the next date still changes the later days, as far as the series reaches', () => {
  const ada = weekly('ada', { end_after_visits: 5, visit_number: 4, grown_assigned_to: 'al' });
  const visits = [3, 10].map((offset) => booked(offset, { head_job_id: 'ada' }));
  // Visit 4 of 5 leaves two visits, on days 3 and 17; the second goes to the later crew, al. Day 3
  // has the same load as before and so isn't among the changed days.
  expect(planChange(aBook({ visits }), [ada], 'Fortnightly', 'keep', 'owner')).toMatchObject({
    same: 1,
    items: [{ dates: [day(3), day(17)], people: ['owner', 'al'] }],
    days: [
      { date: day(17), person: 'al', before: 0, after: 60, max: 400 },
      { date: day(10), person: 'owner', before: 60, after: 0 },
    ],
  });
});

test('a day off is over its limit, and names the series that could leave it', () => {
  const schedules = [{ dow: 3, active: false, max_minutes: 400 }];
  // -4 + 56 = 52 is a Wednesday, the day off, whose limit counts as 0.
  const result = plan([weekly('ada')], 'Bi-Monthly (8w)', { schedules });
  expect(result.overDays).toEqual([{ date: day(52), person: 'owner', before: 0, after: 60, max: 0 }]);
  expect(jobsOnDay(result, result.overDays[0]!)).toEqual(result.items);
});

test('a series that ends before its new date stays as booked', () => {
  const ada = weekly('ada', { end_on_date: day(10) });
  const visits = [booked(3, { head_job_id: 'ada' })];
  expect(plan([ada], FOUR, { visits })).toMatchObject({ ends: [ada], items: [], days: [] });
});

test('a series that stays for a clash takes its locked time back from one that was placed there', () => {
  const locked = { fixed_start_time: '9:00' };
  const ada = series(FOUR, null, 3, { head_job_id: 'ada', ...locked });
  const ben = series(FOUR, null, 4, { head_job_id: 'ben', ...locked });
  // Ben's planned visit on day 18 runs from 9:00 to 10:00 and overlaps the one at 09:59, so he
  // keeps his booking on day 17. Ada was already planned there at the same time, so she has to go
  // back as well.
  const visits = [booked(17, { head_job_id: 'ben', ...locked }), booked(18, { fixed_start_time: '09:59' })];
  const { clashes, days } = plan([ada, ben], 'Fortnightly', { visits });
  expect(clashes.map(({ candidate }) => candidate)).toEqual([ben, ada]);
  expect(days).toEqual([]);

  // A visit that starts just as another ends is no clash.
  visits[1] = booked(18, { fixed_start_time: '10:00' });
  expect(plan([ada, ben], 'Fortnightly', { visits }).clashes).toEqual([]);
});

test('the suggestion turns the usual interval round, or undoes the last change', () => {
  const slow = aCandidate({ frequency: FOUR, last_change_old_frequency: '3 Weekly' });
  // The two intervals are equally common here, so the first series decides.
  expect(suggestTarget([aCandidate(), slow], false)).toBe(FOUR);
  expect(suggestTarget([aCandidate(), slow, slow], false)).toBe('Fortnightly');
  expect(suggestTarget([aCandidate(), slow], true)).toBe('3 Weekly');
});
