import { afterEach, describe, expect, test, vi } from 'vitest';
import { setClock } from '../../tests/support/clock.ts';
import { setCachedTzid } from './identity';
import {
  getBusinessDateOffset,
  getBusinessDayRange,
  getBusinessToday,
  getIsoDateInTz,
  isIsoDay,
  isoDayWeekday,
  isValidTimeHHMM,
  normalizeClockInput,
  resolveBusinessTz,
  toDateKeyOffset,
} from './businessDay';

afterEach(() => setCachedTzid(null));

describe('today and the zone', () => {
  test.each([
    ['the business is a day ahead of the phone', 'Australia/Sydney', '2026-04-06', 'Australia/Sydney'],
    ['a business without a zone is where the phone is', 'Etc/UTC', '2026-04-05', 'America/Chicago'],
    ['as is one that is not known yet', null, '2026-04-05', 'America/Chicago'],
  ])('%s', (_case, tzid, today, zone) => {
    setClock('2026-04-05T20:30[America/Chicago]');
    setCachedTzid(tzid);
    expect([getBusinessToday(), resolveBusinessTz()]).toEqual([today, zone]);
  });

  test('a zone that was asked for goes first, unless it is none', () => {
    setCachedTzid('America/Chicago');
    expect(resolveBusinessTz('Europe/London')).toBe('Europe/London');
    expect(resolveBusinessTz('Etc/UTC')).toBe('America/Chicago');
  });
});

test.each([
  ['Australia/Sydney', '2026-04-04T14:30Z', '2026-04-05', '2026-04-04T13', '2026-04-05T14', 25],
  ['Australia/Sydney', '2026-10-03T20:00Z', '2026-10-04', '2026-10-03T14', '2026-10-04T13', 23],
  ['America/Denver', '2026-03-08T12:00Z', '2026-03-08', '2026-03-08T07', '2026-03-09T06', 23],
  ['Europe/London', '2026-10-25T23:59Z', '2026-10-25', '2026-10-24T23', '2026-10-26T00', 25],
  // Here the clock change skips midnight.
  ['America/Santiago', '2026-09-06T12:00Z', '2026-09-06', '2026-09-06T04', '2026-09-07T03', 23],
  ['Etc/UTC', '2026-01-01T01:00Z', '2025-12-31', '2025-12-31T03:30', '2026-01-01T03:30', 24],
])('the day in %s at %s', (zone, at, todayDateStr, start, end, hours) => {
  const range = getBusinessDayRange(zone, new Date(at));
  expect(range).toEqual({
    todayDateStr,
    startUtc: new Date(`${start.padEnd(16, ':00')}Z`).toISOString(),
    endUtc: new Date(`${end.padEnd(16, ':00')}Z`).toISOString(),
  });
  expect((Date.parse(range.endUtc) - Date.parse(range.startUtc)) / 3_600_000).toBe(hours);
});

test('an unknown zone is taken for UTC in a range, and for the phone where one day is asked for', () => {
  setClock('2026-04-05T20:30[America/Chicago]');
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(getBusinessDayRange('Mars/Base', new Date('2026-04-04T23:00Z')).startUtc).toBe(
    '2026-04-04T00:00:00.000Z',
  );
  expect(warn).toHaveBeenCalledOnce();
  expect(getIsoDateInTz('Mars/Base', '2020-01-01T00:00Z')).toBe('2026-04-05');
  expect(getIsoDateInTz('Australia/Sydney', 'soon')).toBe('2026-04-05');
});

test('moves days by the calendar, whatever the clocks do', () => {
  const moves = [
    ['2026-03-31', 1],
    ['2026-01-01', -1],
    ['2024-02-28', 1],
  ] as const;
  expect(moves.map(([day, days]) => getBusinessDateOffset(day, days))).toEqual([
    '2026-04-01',
    '2025-12-31',
    '2024-02-29',
  ]);
  setClock('2026-04-04T12:00[Australia/Sydney]');
  expect(toDateKeyOffset(new Date('2026-04-04T12:00:00'), 1)).toBe('2026-04-05');
  expect([isoDayWeekday('2026-11-01'), isoDayWeekday('2026-11-07')]).toEqual([0, 6]);
});

test('tells days and times from what only looks like them', () => {
  const days = ['2026-02-28', '2026-02-30', '2026-2-3', '2026-02-28T00:00', 20260228, null];
  expect(days.filter(isIsoDay)).toEqual(['2026-02-28']);
  expect(['07:30', '23:59', '7:30', '24:00', '12:60', '07:30 '].filter(isValidTimeHHMM)).toEqual([
    '07:30',
    '23:59',
  ]);
});

test.each([
  ['07:00', ['7', '07', 7, '7a']],
  ['07:30', ['730', '0730', '7:30', '7.30', '7:30a', ' 7:30 AM ']],
  ['12:30', ['1230', '12:30 p']],
  ['19:00', ['7pm', '7 PM', '19']],
  ['00:15', ['12:15 am', '0:15']],
  [null, ['0pm', '13pm', '19:30pm', '24', '2400', '23:60', '7:5', '7m', '12345', 'noon', '', null]],
])('%s is typed as %j', (time, typed) => {
  expect(typed.map(normalizeClockInput)).toEqual(typed.map(() => time));
});
