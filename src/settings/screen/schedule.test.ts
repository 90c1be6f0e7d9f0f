/*
 * Checks the rules that turn typed hours and stored day rows into a week's form and back. The
 * reading cases pass their rows through `readWeek` and straight on to `weekToWrite`, so they also
 * fix what a load followed by a save would store.
 */
import { expect, test } from 'vitest';
import { normalizeHours, readWeek, seedSchedule7Days, weekToWrite } from './schedule';

const held = { defaultHours: '7', startTime: '07:30' };
const row = (day_of_week: number, max_minutes: number | null, is_active: boolean | null = true) => ({
  day_of_week,
  max_minutes,
  is_active,
  start_time: '08:00',
});
const weekOf = (minutes: number) => Array.from({ length: 7 }, (_, weekday) => row(weekday, minutes));

test.each([
  ['7,5', 7.5],
  ['30', 24],
  ['-2', 0],
  ['8h', 8],
  ['', 6],
  ['abc', 6],
])('"%s" hours are %d', (typed, hours) => {
  expect(normalizeHours(typed, 6)).toBe(hours);
});

test.each([
  ['equal days set the standard', weekOf(450), false, '7.5', 450],
  [
    'a day off makes them differ, but keeps the standard',
    [row(0, 300, false), ...weekOf(450).slice(1)],
    true,
    '7.5',
    450,
  ],
  ['so does a shorter one', [row(0, 60), ...weekOf(450).slice(1)], true, '7.5', 450],
  ['none at all are the usual ones', [], false, '7', 420],
  ['days without time become usual ones', weekOf(0), false, '7', 420],
  ['an odd length is rounded to a tenth of an hour', weekOf(400), false, '6.7', 402],
])('%s', (_case, rows, useCustomSchedule, defaultHours, minutes) => {
  // For equal days of 400 minutes the form shows 6.7 hours, and writing that back gives 6.7 × 60 =
  // 402. Saturday, index 6, is compared because the cases with one odd day change Sunday.
  const week = readWeek(rows, held);
  expect(week).toMatchObject({ useCustomSchedule, defaultHours });
  expect(weekToWrite(week, '06:00')[6]).toEqual({ ...row(6, minutes), start_time: '06:00' });
});

test('each day is written as typed, and all alike once they needn’t differ', () => {
  const userSchedule = seedSchedule7Days([row(1, 300), row(2, 300, false)], 7, '07:30');
  userSchedule[1]!.hours = '6,5';
  userSchedule[3]!.hours = '';
  const week = { defaultHours: '8', useCustomSchedule: true, userSchedule };
  const written = () => weekToWrite(week, '07:30').map((day) => day.is_active && day.max_minutes);
  // Sunday keeps its seeded 7 hours (420), "6,5" gives 390, Tuesday is off, and Wednesday's empty
  // text falls back to the standard 8 hours (480).
  expect(written()).toEqual([420, 390, false, 480, 420, 420, 420]);
  week.useCustomSchedule = false;
  expect(written()).toEqual(Array(7).fill(480));
});
