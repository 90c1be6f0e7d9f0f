import { expect, test } from 'vitest';
import { acceptDrop, inTimeOrder, lockOrderBroken, placeLockedRow, windowStartMinutes } from './lockedRows';

interface Row {
  id: string;
  assigned_to: string;
  lock?: string;
  calculated_window?: string;
}

/** "a 09:00": a row of person "a", locked at 09:00. "b": not locked. "a ~09:15": expected at 09:15. */
const rowsOf = (text: string): Row[] =>
  text.split(', ').map((id) => {
    const time = id.split(' ')[1];
    const isExpected = time?.startsWith('~');
    return {
      id,
      assigned_to: id.charAt(0),
      ...(time && (isExpected ? { calculated_window: `~ ${time.slice(1)} - 23:00` } : { lock: time })),
    };
  });
const lockOf = ({ lock }: Row) => lock;
const textOf = (rows: readonly Row[]) => rows.map(({ id }) => id).join(', ');

test.each([
  ['a 09:00, b 08:00, a, a 09:00:00, a 10:00', false],
  ['a 10:00, b 11:00, a 09:00', true],
])('whether locks are out of order: %s', (text, isBroken) => {
  expect(lockOrderBroken(rowsOf(text), lockOf)).toBe(isBroken);
});

test.each([
  ['puts a lock behind a later one', 'a 09:00, a 10:00', 'a 10:00, a 09:00', true],
  ['crosses the locks of two people', 'a 09:00, b 10:00', 'b 10:00, a 09:00', false],
  ['finds the locks out of order', 'a 10:00, a 09:00, a', 'a 10:00, a, a 09:00', false],
])('a drag that %s', (_case, before, after, refused) => {
  const drop = acceptDrop(rowsOf(before), rowsOf(after), lockOf);
  expect([textOf(drop.rows), drop.refused]).toEqual([refused ? before : after, refused]);
});

test('locked rows change places with those of their person alone', () => {
  const rows = rowsOf('a 10:00, b 09:00, a, a 09:00, b, a 09:30');
  expect(textOf(inTimeOrder(rows, lockOf))).toBe('a 09:00, b 09:00, a, a 09:30, b, a 10:00');
  const inOrder = rowsOf('a 09:00, a 10:00');
  expect(inTimeOrder(inOrder, lockOf)).toBe(inOrder);
});

test.each([
  [
    'between locks, by the expected times',
    'a!, a ~08:00, a 08:30, b, a ~09:15, a 11:00',
    'a ~08:00, a 08:30, b, a!, a ~09:15, a 11:00',
  ],
  ['behind a lock at the same time', 'a!, a 09:00, a ~09:00', 'a 09:00, a!, a ~09:00'],
  ['before a later lock', 'a, a 10:00, b, a!', 'a, a!, a 10:00, b'],
  ['behind all others, if nothing is known', 'a!, a, a, b', 'a, a, a!, b'],
  [
    'behind the last earlier lock, where locks are out of order',
    'a!, a 10:00, a 08:00, a',
    'a 10:00, a 08:00, a!, a',
  ],
])('a row locked at nine goes %s', (_case, before, after) => {
  expect(textOf(placeLockedRow(rowsOf(before), 'a!', '09:00', lockOf))).toBe(after);
});

test.each([
  ['alone in its run', 'b, a!', '09:00'],
  ['in its place', 'a 08:00, a!, a 10:00', '09:00'],
  ['without a time', 'a!, a 08:00', 'soon'],
])('a row that is %s stays', (_case, text, time) => {
  const rows = rowsOf(text);
  expect(placeLockedRow(rows, 'a!', time, lockOf)).toBe(rows);
});

test.each([
  ['~ 08:05 - 08:35', 485],
  ['~ 25:00 - 26:00', null],
  ['~ --:-- - 00:20', null],
  ['', null],
])('the window "%s" starts at minute %s', (window, minute) => {
  expect(windowStartMinutes(window)).toBe(minute);
});
