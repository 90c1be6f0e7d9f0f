import { expect, test } from 'vitest';
import { aTrip } from '../../../tests/support/records.ts';
import {
  calendarMarks,
  dayMarks,
  groupByDate,
  likePattern,
  mergeResults,
  needsAttention,
  needsYouRows,
} from './tripLists';

const asOf = '2026-03-08';
const always = () => true;
const never = () => false;
const onDay = (trip_date: string, fields: Parameters<typeof aTrip>[0] = {}) =>
  aTrip({ trip_date, ...fields });
const idsOf = (trips: { id: string }[]) => trips.map(({ id }) => id).join(' ');

test('a trip to check marks its whole day', () => {
  const trips = [
    onDay('2026-03-01', { miles_counted: null }),
    onDay('2026-03-01'),
    onDay('2026-03-02'),
    onDay('2026-03-02', { missed_fence: true }),
    onDay('2026-03-03'),
    onDay('2026-03-04', { stale: true, miles_counted: null }),
  ];
  const marks = dayMarks(trips, always, asOf, true);
  expect(Object.values(marks)).toEqual(['attention', 'attention', 'trip', 'trip']);
  expect(new Set(Object.values(dayMarks(trips, always, asOf, false)))).toEqual(new Set(['trip']));
  const colours = { trip: 'green', attention: 'red' };
  expect(calendarMarks(marks, colours)).toMatchObject({
    '2026-03-02': { dotColor: 'red' },
    '2026-03-03': { dotColor: 'green' },
  });
  // Trips outside the log need a distance too, but aren't held back.
  expect(trips.map((trip) => needsAttention(trip, never, asOf))).toEqual([
    'distance',
    ...Array(5).fill(null),
  ]);
  expect(needsYouRows(trips, always, asOf)).toEqual([trips[3], trips[0]]);
});

test.each([
  ['  Back   Lane ', '%Back Lane%'],
  ['a', null],
  ['** *', null],
  [' a* ', null],
  ['a*b', '%a b%'],
  ['50%_\\', '%50\\%\\_\\\\%'],
])('the search for "%s" asks for %s', (text, pattern) => {
  expect(likePattern(text)).toBe(pattern);
});

test('the newest day comes first, and drives added by hand stand by their time', () => {
  const leg = (id: string, leg_index: number | null, started_at: string | null = null) =>
    onDay('2026-03-02', { id, leg_index, started_at });
  const byHand = (id: string, started_at: string | null) =>
    onDay('2026-03-02', { id, started_at, source: 'manual' });
  const at = (time: string) => `2026-03-02T${time}:00+00:00`;
  const trips = [
    onDay('2026-03-01', { id: 'earlier' }),
    byHand('evening', at('18:00')),
    byHand('untimed', null),
    byHand('ten', at('10:00')),
    byHand('nine', at('09:00')),
    leg('third', 2, at('12:00')),
    leg('second', 1),
    leg('first', 0, at('08:00')),
  ];
  const days = groupByDate(trips).map(([day, ofDay]) => `${day} ${idsOf(ofDay)}`);
  expect(days).toEqual(['2026-03-02 first second nine ten third untimed evening', '2026-03-01 earlier']);
});

test('a trip that several searches find is shown once, and a search that was cut short says so', () => {
  const [a, b, c] = [onDay('2026-03-01'), onDay('2026-03-02'), onDay('2026-03-03')];
  expect(mergeResults([[a, b], [b], []], 3)).toEqual({ rows: [b, a], capped: false });
  expect(mergeResults([[a, b, c], [b], []], 3)).toEqual({ rows: [c, b, a], capped: true });
  expect(mergeResults([[a], [b], [c]], 2)).toEqual({ rows: [c, b], capped: true });
});
