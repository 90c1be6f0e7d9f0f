/*
 * Checks how recorded lines become editable fields and how typed fields become a proposal, in a
 * zone whose clocks change. Most cases go through `propose`, which fills the fields from the line
 * and overrides just what the case types, so the rest counts as left alone. The clock is set
 * before each test, because a finish may not lie too far ahead of the present.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '../../../../tests/support/clock';
import { type LineToCorrect, fieldsFor, problemWith, proposalOf, type TypedCorrection } from './proposal';

const zone = 'Australia/Sydney';
/**
 * Sydney is ten hours ahead of UTC on this day, so 23:00:20 UTC on the 6th is 09:00:20 on the 7th.
 */
const day = '2025-04-07';

/** Nine to eleven in the morning, with seconds, and a break of 15 minutes. */
const visit: LineToCorrect = {
  key: 'visit:1',
  date: day,
  kind: 'visit',
  label: 'Nora',
  source: 'auto',
  start: '2025-04-06T23:00:20+00:00',
  end: '2025-04-07T01:00:40+00:00',
  breakMinutes: 15,
};
const shift: LineToCorrect = { ...visit, kind: 'shift', breakMinutes: 0 };

// The present is 15:00, which makes a finish of 15:06 six minutes ahead, just past the limit.
beforeEach(() => setClock(`${day}T15:00[${zone}]`));

const propose = (typed: Partial<TypedCorrection>, line = visit) =>
  proposalOf(line, { ...fieldsFor(line, undefined, zone), ...typed }, zone);

test('a line that is left as it was is no change, whatever its seconds', () => {
  const fields = fieldsFor(visit, undefined, zone);
  expect(fields).toEqual({
    start: '09:00',
    finish: '11:00',
    endsNextDay: false,
    breakMinutes: '15',
    reason: '',
  });
  // "9 am" means the recorded 09:00, so the instant comes back with its 20 seconds instead of a
  // new one at 09:00:00.
  expect(propose({ start: '9 am' })).toEqual({ start: visit.start, end: visit.end, breakMinutes: 15 });
  expect(problemWith(visit, propose({}), 'Late')).toBe('crewHours.noChanges');
  expect(problemWith(visit, propose({ breakMinutes: '20' }), '  ')).toBe('crewHours.reasonRequired');
  expect(problemWith(visit, propose({ breakMinutes: '20' }), 'Late')).toBeNull();
  expect(problemWith(visit, null, '')).toBe('crewHours.invalidTime');
});

test.each<[string, Partial<TypedCorrection>, LineToCorrect?]>([
  ['no time of day', { start: '13 pm' }],
  ['a finish before the start', { finish: '8:30' }],
  ['a finish more than five minutes ahead', { finish: '15:06' }],
  ['a break that is longer than the visit', { breakMinutes: '121' }],
  ['no break', { breakMinutes: '' }],
  ['a break with a sign', { breakMinutes: '-5' }],
  ['a visit of more than twelve hours', { start: '1:00', finish: '13:01' }],
  [
    'a time that the clocks skip',
    { finish: '2:30' },
    { ...shift, date: '2024-10-06', start: null, end: null },
  ],
  [
    'a typed time that comes twice',
    { start: '1:00', finish: '2:30' },
    { ...shift, date: '2024-04-07', start: null, end: null },
  ],
])('%s is refused', (_case, typed, line) => {
  // The last two cases use the nights on which Sydney's clocks change: 02:30 doesn't exist on 6
  // October 2024 and comes twice on 7 April 2024.
  expect(propose(typed, line)).toBeNull();
});

test('a recorded time that comes twice stays the one that it was', () => {
  const line = {
    ...shift,
    date: '2024-04-07',
    start: '2024-04-06T13:00:00Z',
    end: '2024-04-06T16:30:00Z', // 02:30, for the second time that night
  };
  // Only the start is typed: 01:00 is still summer time, eleven hours ahead, hence 14:00 UTC. The
  // untouched end keeps its recorded text.
  expect(propose({ start: '1:00' }, line)).toMatchObject({
    start: '2024-04-06T14:00:00.000Z',
    end: line.end,
  });
});

test('a shift can end on the next day, and begin on the day that was recorded', () => {
  // The shift runs into the 8th, so the present must lie after it for its end to be accepted.
  setClock(`2025-04-09T15:00[${zone}]`);
  const night = { ...shift, start: '2025-04-07T12:00:00Z', end: '2025-04-07T16:00:00Z' };
  const fields = fieldsFor(night, undefined, zone);
  expect(fields).toMatchObject({ start: '22:00', finish: '02:00', endsNextDay: true });
  expect(propose({ finish: '3:30' }, night)).toMatchObject({ end: '2025-04-07T17:30:00.000Z' });
  // Without the next day, the finish would be 02:00 on the 7th, twenty hours before the start.
  expect(propose({ endsNextDay: false }, night)).toBeNull();
});

test('a draft fills the fields, and a missing shift leaves them empty', () => {
  const missing = { ...shift, start: null, end: null };
  expect(fieldsFor(missing, undefined, zone)).toMatchObject({ start: '', finish: '', endsNextDay: false });
  const proposed = propose({ start: '7', finish: '2:30 PM' }, missing)!;
  // With no recorded start, the times count from the line's own date: 07:00 on the 7th is 21:00
  // UTC on the 6th.
  expect(proposed).toMatchObject({ start: '2025-04-06T21:00:00.000Z', end: '2025-04-07T04:30:00.000Z' });
  expect(fieldsFor(missing, { ...proposed, reason: 'Forgot' }, zone)).toMatchObject({
    start: '07:00',
    finish: '14:30',
    reason: 'Forgot',
  });
});
