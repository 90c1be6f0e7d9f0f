import { expect, test } from 'vitest';
import { clampDay, monthRange, rebuildPlan, shiftDay, weekRange } from './dates';

test('a day that is missing, impossible or still to come becomes today', () => {
  const days = [null, '', '2026-3-1', '2026-02-30', '2026-03-09'];
  expect(days.map((day) => clampDay(day, '2026-03-08'))).toEqual(days.map(() => '2026-03-08'));
  expect(clampDay('2026-03-07', '2026-03-08')).toBe('2026-03-07');
});

test('weeks begin on Monday, and months have their own length', () => {
  const week = { start: '2026-03-02', end: '2026-03-08' };
  expect(weekRange('2026-03-08')).toEqual(week);
  expect(weekRange('2026-03-02')).toEqual(week);
  expect(monthRange('2028-02-10')).toEqual({ start: '2028-02-01', end: '2028-02-29' });
  expect(shiftDay('2026-03-01', -1)).toBe('2026-02-28');
  for (const range of [weekRange, monthRange]) expect(range('soon')).toEqual({ start: 'soon', end: 'soon' });
});

test.each([
  ['a recent day', 7, false, 3, ['2026-03-07'], ['2026-03-08', '2026-03-09']],
  ['a day of this week', 9, true, 3, ['2026-03-09'], ['2026-03-07', '2026-03-08']],
  [
    'a day in a week that was just opened',
    2,
    true,
    0,
    ['2026-03-02'],
    [3, 4, 5, 6, 7, 8].map((d) => `2026-03-0${d}`),
  ],
  ['another day there', 3, false, 0, ['2026-03-03'], []],
  ['a day to come', 10, false, 0, [], []],
])('which days are built anew: %s', (_case, day, week, lastDays, now, later) => {
  const viewed = `2026-03-${String(day).padStart(2, '0')}`;
  expect(rebuildPlan(viewed, '2026-03-09', { week, lastDays })).toEqual({ now, later });
});
