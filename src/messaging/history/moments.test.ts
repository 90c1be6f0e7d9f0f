/*
 * Checks that a reply's label depends on the calendar day in the business's zone, not on the hours
 * that have passed.
 */
import { beforeEach, expect, test } from 'vitest';
import { setCachedCountry, setCachedTzid } from '@/core/identity';
import { replyTime } from './moments';

beforeEach(() => {
  setCachedCountry('AU');
  setCachedTzid('Australia/Sydney');
});

test.each([
  ['2025-04-10T01:05:00.123456+00:00', '11:05 am'],
  // Less than 24 hours ago, but yesterday
  ['2025-04-09T13:59:00Z', 'Wed 9 Apr, 11:59 pm'],
  ['soon', ''],
])('a reply of %s is labelled "%s"', (at, label) => {
  // Now is 7 pm on 10 April in Sydney, which is ten hours ahead of UTC.
  expect(replyTime(at, new Date('2025-04-10T09:00:00Z'))).toBe(label);
});
