import { beforeEach, expect, test } from 'vitest';
import { clearAllAuthCaches, setCachedBusinessId, setCachedTzid, setCachedUserId } from '@/core/identity';
import { clockDayKey, noteBusinessProfileTz, resolveClockTz } from './clockDay';

const LATE_IN_SYDNEY = '2026-04-04T13:30:00Z';

beforeEach(() => {
  clearAllAuthCaches();
  setCachedUserId('kit');
  setCachedBusinessId('joy');
  setCachedTzid('America/New_York');
});

test('a shift’s day is the business’s, by its profile as last read', () => {
  expect(clockDayKey(LATE_IN_SYDNEY)).toBe('2026-04-04');
  noteBusinessProfileTz('Australia/Sydney');
  expect(clockDayKey(LATE_IN_SYDNEY)).toBe('2026-04-05');
  expect(clockDayKey(LATE_IN_SYDNEY, 'Europe/London')).toBe('2026-04-04');
  expect(clockDayKey(LATE_IN_SYDNEY, 'Etc/UTC')).toBe('2026-04-05');
});

test('another member’s business has its own zone', () => {
  noteBusinessProfileTz('Australia/Sydney');
  setCachedBusinessId('sam');
  setCachedTzid('Europe/London');
  expect(resolveClockTz()).toBe('Europe/London');
});

test('a profile without a zone leaves the one that the app knows', () => {
  noteBusinessProfileTz('Australia/Sydney');
  setCachedTzid('Europe/London');
  noteBusinessProfileTz('Etc/UTC');
  expect(resolveClockTz()).toBe('Europe/London');
});

test('the day on which the clocks go back has 25 hours', () => {
  const moments = ['2026-04-04T12:59Z', '2026-04-04T13:00Z', '2026-04-05T13:59Z', '2026-04-05T14:00Z'];
  expect(moments.map((moment) => clockDayKey(moment, 'Australia/Sydney'))).toEqual([
    '2026-04-04',
    '2026-04-05',
    '2026-04-05',
    '2026-04-06',
  ]);
});
