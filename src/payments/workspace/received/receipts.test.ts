import { expect, test } from 'vitest';
import { receiptDayKey } from './receipts';

test.each([
  ['2026-10-04T13:30:00.123456+00:00', 'Australia/Sydney', '2026-10-05'],
  ['2026-10-04T13:30:00Z', 'Australia/Brisbane', '2026-10-04'],
  ['2026-10-04', 'America/Los_Angeles', '2026-10-04'],
  ['yesterday', 'UTC', null],
])('%s in %s is on %s', (time, zone, day) => {
  expect(receiptDayKey(time, zone)).toBe(day);
});
