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
  ['today', '2026-03-08', true, ['2026-03-08'], ['2026-03-06', '2026-03-07']],
  ['a recent day', '2026-03-07', true, ['2026-03-07'], ['2026-03-06', '2026-03-08']],
  ['an older day', '2026-01-01', true, ['2026-01-01'], ['2026-03-06', '2026-03-07', '2026-03-08']],
  ['an older day alone', '2026-01-01', false, ['2026-01-01'], []],
  ['a day to come', '2026-03-09', false, [], []],
])('which days are built anew: %s', (_case, day, recent, now, later) => {
  expect(rebuildPlan(day, '2026-03-08', recent, 3)).toEqual({ now, later });
});
