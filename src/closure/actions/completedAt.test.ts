import { expect, test } from 'vitest';
import { completedAtFor } from './completedAt';

test.each([
  ['2026-12-16', 'Australia/Sydney', '2026-12-16T17:00:00.000+11:00'],
  ['the day before the clocks change', 'America/Chicago', '2026-03-07T17:00:00.000-06:00', '2026-03-07'],
  ['the day on which they change', 'America/Chicago', '2026-03-08T17:00:00.000-05:00', '2026-03-08'],
])('%s in %s: 17:00 of that day', (name, zone, expected, day = name) => {
  expect(completedAtFor({ scheduled_date: day }, zone)).toBe(expected);
});

test.each([undefined, null, '2026-02-30'])('a visit on the day %s was done now', (scheduled_date) => {
  const before = Date.now();
  const done = completedAtFor({ scheduled_date }, 'Australia/Sydney');
  expect(done).toMatch(/Z$/);
  expect(Date.parse(done)).toBeGreaterThanOrEqual(before);
});
