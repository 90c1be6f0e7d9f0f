import { expect, test } from 'vitest';
import { parseFixedTime } from './clock';

test.each([
  ['7:05', 425],
  ['07:05:00', 425],
  ['23:59:59.999', 1439],
  ['0:00', 0],
  ['24:00', null],
  ['12:60', null],
  ['12:00:60', null],
  ['7:5', null],
  ['07:05 am', null],
  [null, null],
  [425, null],
])('%j is minute %j', (text, minute) => {
  expect(parseFixedTime(text)).toBe(minute);
});
