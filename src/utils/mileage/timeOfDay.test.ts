import { expect, test } from 'vitest';
import { combineDateTime, formatParsedTime, formatTimeOfDay, parseTimeOfDay } from './timeOfDay';

test.each([
  ['9 930 9:30 9.30 0930', '9:00am 9:30am 9:30am 9:30am 9:30am'],
  ['2 1:30 130 6:45', '2:00pm 1:30pm 1:30pm 6:45pm'],
  ['02 06:45 7 12 0 13:15', '2:00am 6:45am 7:00am 12:00pm 12:00am 1:15pm'],
  ['2pm 2P 930pm 12am 12pm 7a', '2:00pm 2:00pm 9:30pm 12:00am 12:00pm 7:00am'],
  ['24 9:75 13pm 0am 9:5 9h', 'none none none none none none'],
])('"%s" are read as %s', (typed, expected) => {
  const times = typed.split(' ').map((each) => parseTimeOfDay(each));
  expect(times.map((time) => (time ? formatParsedTime(time) : 'none')).join(' ')).toBe(expected);
  // The form shows the time in a format that it can read again.
  for (const time of times) if (time) expect(parseTimeOfDay(formatParsedTime(time))).toEqual(time);
});

test('blanks are allowed around a time and before "pm", not within it', () => {
  expect(parseTimeOfDay(' 2 P ')).toEqual({ hour: 14, minute: 0 });
  expect(parseTimeOfDay('9 30')).toBeNull();
});

test.each([
  ['the first day of summer time', '2026-10-04', 'Australia/Sydney', '2026-10-03T22:00:00.000Z'],
  ['the day before', '2026-10-03', 'Australia/Sydney', '2026-10-02T23:00:00.000Z'],
  ['another zone', '2026-10-04', 'America/Chicago', '2026-10-04T14:00:00.000Z'],
  ['no day', '2026-02-30', 'Australia/Sydney', null],
  ['no zone', '2026-10-04', 'Nowhere/City', null],
])('nine o’clock on %s', (_case, day, zone, instant) => {
  expect(combineDateTime(day, { hour: 9, minute: 0 }, zone)).toBe(instant);
  expect(formatTimeOfDay(instant, zone)).toBe(instant ? '9:00am' : '');
});
