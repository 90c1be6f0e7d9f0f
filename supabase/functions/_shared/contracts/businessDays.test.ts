import { expect, test } from 'vitest';
import { addBusinessDays, isUsFederalHoliday } from './businessDays.ts';
import { addDays } from './days.ts';
import { coolingOffDeadline, coolingOffDeadlineForState } from './stateRules.ts';

// As the Office of Personnel Management publishes them. The last one is New Year's Day of 2028, a Saturday.
const HOLIDAYS_OF_2027 = '01-01 01-18 02-15 05-31 06-18 07-05 09-06 10-11 11-11 11-25 12-24 12-31'.split(' ');

test('no weekday of 2027 is a federal holiday but the published ones', () => {
  const days = Array.from({ length: 365 }, (_, index) => addDays('2027-01-01', index)!);
  const isWeekday = (day: string) => ![0, 6].includes(new Date(day).getUTCDay());
  expect(days.filter((day) => isWeekday(day) && isUsFederalHoliday(day))).toEqual(
    HOLIDAYS_OF_2027.map((day) => `2027-${day}`),
  );
});

test.each([
  ['Friday and Saturday are Independence Day, Sunday never counts', '2026-07-01', '2026-07-07', '2026-07-09'],
  ['Thanksgiving is skipped, a Saturday counts', '2026-11-24', '2026-11-28', '2026-12-01'],
  ["the next year's first day is observed on 31 December", '2027-12-29', '2028-01-04', '2028-01-06'],
  ['what is no day has no deadline', '2026-02-30', null, null],
])('%s', (_case, signed, deadline, inCalifornia) => {
  expect(coolingOffDeadline(signed)).toBe(deadline);
  expect(coolingOffDeadlineForState(signed, 'TX')).toBe(deadline);
  expect(coolingOffDeadlineForState(signed, ' ca ')).toBe(inCalifornia);
});

test('counts whole days from one on', () => {
  expect([0, -1, 1.5, NaN, Infinity].map((count) => addBusinessDays('2026-07-01', count))).toEqual(
    Array(5).fill(null),
  );
});
