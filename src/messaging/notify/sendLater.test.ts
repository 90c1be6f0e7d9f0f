/*
 * Checks when a notice may go out and why it is refused. The tables give wall-clock times in
 * Sydney, but the code gets the current time in UTC, so it must convert to the business's zone
 * itself. Plans are reduced to one string each, so that times and refusals fit in the same column.
 */
import { Temporal } from 'temporal-polyfill';
import { expect, test } from 'vitest';
import { outsideSoftHours, pickerDays, planSend, type SendPlan } from './sendLater';

const SYDNEY = 'Australia/Sydney';
/** In UTC, so that a rule that ignores the business's zone gets the wrong day. */
const at = (time: string, zone = SYDNEY) =>
  Temporal.ZonedDateTime.from(`${time}[${zone}]`).withTimeZone('UTC');
/**
 * The plan's time is read off without a conversion, so it must already be in the business's zone.
 */
const inWords = (plan: SendPlan) =>
  'refused' in plan ? plan.refused : (plan.at?.toPlainDateTime().toString().slice(0, 16) ?? 'now');

// The 24 hours are elapsed time: across the clock change, 09:00 on 4 October leads back to 08:00
// on the 3rd. A result at night moves to the next 08:00. If the result has passed, the notice goes
// now, except at night when 08:00 still comes before the visit: at 22:15 it waits for a visit at
// 10:00, but not for one at 07:30.
test.each([
  ['25 hours away', 'before24', '2026-03-02T09:00', '2026-03-03', '10:00', '2026-03-02T10:00'],
  ['20 hours away', 'before24', '2026-03-02T14:00', '2026-03-03', '10:00', 'now'],
  ['no arrival time counts from 8', 'before48', '2026-03-02T09:00', '2026-03-06', null, '2026-03-04T08:00'],
  ['40 days away', 'before48', '2026-03-02T09:00', '2026-04-11', null, 'too_far'],
  ['no such day', 'before24', '2026-02-02T09:00', '2026-02-30', null, 'bad_time'],
  ['an early visit', 'before24', '2026-03-02T09:00', '2026-03-04', '06:30', '2026-03-03T08:00'],
  [
    'a late one, asked for that night',
    'before24',
    '2026-03-03T01:00',
    '2026-03-03',
    '22:00',
    '2026-03-03T08:00',
  ],
  [
    'less than a day away at night',
    'before24',
    '2026-03-02T22:15',
    '2026-03-03',
    '10:00',
    '2026-03-03T08:00',
  ],
  ['an early visit, at night', 'before24', '2026-03-02T22:15', '2026-03-03', '07:30', 'now'],
  ['an early visit tomorrow', 'before24', '2026-03-02T09:00', '2026-03-03', '06:30', 'now'],
  ['the clocks go forward', 'before24', '2026-10-01T09:00', '2026-10-04', '09:00', '2026-10-03T08:00'],
  ['early in the morning', 'next8', '2026-03-02T06:00', '2026-03-02', null, '2026-03-02T08:00'],
  ['a minute before 8', 'next8', '2026-03-02T07:59', '2026-03-03', null, 'past'],
  ['at 8 sharp', 'next8', '2026-03-02T08:00', '2026-03-03', null, '2026-03-03T08:00'],
  ['after 8 for a visit today', 'next8', '2026-03-02T08:30', '2026-03-02', null, 'after_visit'],
] as const)('%s: %s', (_case, option, now, date, eta, expected) => {
  expect(inWords(planSend(option, { date, eta }, null, SYDNEY, at(now)))).toBe(expected);
});

// The two minutes of lead must be exceeded, while exactly 30 days is still allowed. A past time is
// reported as such even if it is also after the visit.
test.each([
  ['2 minutes ahead', '2026-05-04', '9:02', '2026-05-06', 'past'],
  ['3 minutes ahead', '2026-05-04', '903', '2026-05-06', '2026-05-04T09:03'],
  ["late on the visit's day", '2026-05-06', '11:30pm', '2026-05-06', '2026-05-06T23:30'],
  ['just after that day', '2026-05-07', '12:10am', '2026-05-06', 'after_visit'],
  ['past, and after the visit', '2026-05-03', '9', '2026-05-01', 'past'],
  ['exactly 30 days ahead', '2026-06-03', '9', '2026-07-01', '2026-06-03T09:00'],
  ['a minute more', '2026-06-03', '9:01', '2026-07-01', 'too_far'],
  ['no time', '2026-05-05', '25', '2026-05-06', 'bad_time'],
  ['no day', '', '9', '2026-05-06', 'bad_time'],
])('a picked time: %s', (_case, day, time, date, expected) => {
  expect(inWords(planSend('pick', { date, eta: null }, { day, time }, SYDNEY, at('2026-05-04T09:00')))).toBe(
    expected,
  );
});

// Today counts too, so 5 days ahead gives 6 days. A last visit in the past still leaves today.
test.each([
  ['2026-05-09', 6, '2026-05-09'],
  ['2026-05-01', 1, '2026-05-04'],
  ['2026-08-01', 31, '2026-06-03'],
  [null, 31, '2026-06-03'],
])('the days offered up to %s', (lastVisitDay, count, last) => {
  // This is still 3 May in UTC, so ignoring the zone would start the list a day early.
  const days = pickerDays(lastVisitDay, SYDNEY, at('2026-05-04T07:00'));
  expect([days[0], days.length, days.at(-1)]).toEqual(['2026-05-04', count, last]);
});

test('soft hours run from 8 in the morning until 9 at night', () => {
  const times = ['07:59', '08:00', '20:59', '21:00'];
  expect(times.map((time) => outsideSoftHours(at(`2026-05-04T${time}`), SYDNEY))).toEqual([
    true,
    false,
    false,
    true,
  ]);
});
