import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { computeWeeklyAverage, getTaxYearStart, getWeeksElapsed } from './weeklyAverage';

const inLondon = (time: string) => Temporal.ZonedDateTime.from(`${time}[Europe/London]`);

test.each([
  ['GB', '2025-04-05T23:59', '2024-04-06'],
  ['GB', '2025-04-06T00:00', '2025-04-06'],
  ['AU', '2024-02-29T12:00', '2023-07-01'],
  ['US', '2025-01-01T09:00', '2025-01-01'],
  [null, '2025-07-31T09:00', '2025-07-01'],
])('in %s on %s the tax year began on %s', (country, now, expected) => {
  expect(getTaxYearStart(country, inLondon(now)).toString()).toBe(inLondon(expected).toString());
});

test.each([
  ['26 weeks, over a change of the clock', '2025-12-30T00:00', 780, 30],
  ['a part of a week counts', '2025-07-11T12:00', 300, 200],
  ['the first days count as a week', '2025-07-01T09:00', 99.5, 100],
  ['more was refunded than paid', '2025-12-30T00:00', -10, 0],
])('%s', (_case, now, paid, expected) => {
  expect(computeWeeklyAverage(paid, getWeeksElapsed(inLondon('2025-07-01'), inLondon(now)))).toBe(expected);
});
