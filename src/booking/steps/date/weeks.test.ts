/*
 * Checks the week arithmetic and the choice of days against a fixed today, so the results don't
 * depend on the clock.
 */
import { expect, test } from 'vitest';
import { quickAddWeekDays, quickAddWeekIndex, quickAddWeekPicks } from './weeks';

const TODAY = '2025-03-05';

// Week 0 runs from 5 to 11 March, so the 12th opens week 1. 7 May is 63 days on: 63 / 7 = 9.
test.each([
  ['2025-03-04', 0],
  ['2025-03-11', 0],
  ['2025-03-12', 1],
  ['2025-05-07', 9],
  ['soon', 0],
])('%s lies in week %i', (day, week) => {
  expect(quickAddWeekIndex(TODAY, day)).toBe(week);
});

test.each([
  ['today is shown though three days are better', 0, [9, 7, 8, 5], [5, 7, 9]],
  ['today takes one place when it is the best', 0, [5, 9, 7, 8], [5, 7, 9]],
  ['the three best without it', 0, [11, 7, 8, 6], [7, 8, 11]],
  ['each day once, and none of other weeks', 1, [5, 18, 18, 19, 12], [12, 18]],
])('%s', (_case, week, bestFirst, expected) => {
  // The place in the list is what ranks a day; the score only fills the type.
  const days = bestFirst.map((day, score) => {
    const date = `2025-03-${String(day).padStart(2, '0')}`;
    return { date, score, label: '', reason: '', bestSlot: null };
  });
  const picks = quickAddWeekPicks(days, quickAddWeekDays(TODAY, week), TODAY);
  expect(picks.map(({ date }) => Number(date.slice(-2)))).toEqual(expected);
});
