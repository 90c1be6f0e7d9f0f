/*
 * Checks the conversion between a time of day in a zone and an instant in both directions, mostly
 * around clock changes of an hour and of half an hour. The last column of the table is either the
 * instant or the reason for a refusal.
 */
import { expect, test } from 'vitest';
import { resolveShiftInstant, splitShiftInstant } from './shiftTime';

const SYDNEY = 'Australia/Sydney';
const LORD_HOWE = 'Australia/Lord_Howe';

// Sydney's 02:30 on 7 April comes first at +11:00, which is 15:30Z on the day before, and an hour
// later at +10:00. The first one is expected.
test.each([
  ['before the clocks go forward', '2024-10-06', '01:59', SYDNEY, '2024-10-05T15:59:00.000Z'],
  ['skipped', '2024-10-06', '02:30', SYDNEY, 'gap'],
  ['after they went forward', '2024-10-06', '03:00', SYDNEY, '2024-10-05T16:00:00.000Z'],
  ['coming twice', '2024-04-07', '02:30', SYDNEY, '2024-04-06T15:30:00.000Z'],
  ['skipped in New York', '2024-03-10', '02:30', 'America/New_York', 'gap'],
  ['coming twice in London', '2024-10-27', '01:30', 'Europe/London', '2024-10-27T00:30:00.000Z'],
  ['in a skipped half hour', '2024-10-06', '02:15', LORD_HOWE, 'gap'],
  ['in a repeated half hour', '2024-04-07', '01:45', LORD_HOWE, '2024-04-06T14:45:00.000Z'],
  ['of one digit', '2024-05-01', '7:30', SYDNEY, 'invalid'],
  ['at the end of the day', '2024-05-01', '24:00', SYDNEY, 'invalid'],
  ['with 60 minutes', '2024-05-01', '12:60', SYDNEY, 'invalid'],
  ['on no day', '2024-02-30', '12:00', SYDNEY, 'invalid'],
  ['nowhere', '2024-05-01', '12:00', 'Mars/Olympus', 'invalid'],
])('a time %s', (_which, day, hhmm, zone, expected) => {
  const answer = resolveShiftInstant(day, hhmm, zone);
  expect(answer.ok ? answer.iso : answer.reason).toBe(expected);
});

test('a shift that ends on the next day, there and back', () => {
  // The added day gives 03:30 on 6 October, when Sydney is already at +11:00, hence 16:30Z on the
  // 5th.
  const end = resolveShiftInstant('2024-10-05', '03:30', SYDNEY, 1);
  expect(end).toEqual({ ok: true, iso: '2024-10-05T16:30:00.000Z' });
  expect(splitShiftInstant('2024-10-05T16:30:00+00:00', '2024-10-05', SYDNEY)).toEqual({
    hhmm: '03:30',
    nextDay: true,
  });
});

test.each([null, undefined, '', 'soon'])('nothing is shown for the instant %o', (instant) => {
  expect(splitShiftInstant(instant, '2024-10-05', SYDNEY)).toEqual({ hhmm: '', nextDay: false });
});
