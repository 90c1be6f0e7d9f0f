import { expect, test } from 'vitest';
import { minutesToTimeStr, parseFixedTime, timeStrToMinutes } from './clock';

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

test.each([
  ['07:30:00', 450],
  ['6:05', 365],
  ['', 450],
  ['0730', 450],
  ['25:75', 1439],
  ['7:xx', 450],
  [undefined, 450],
])('a day that starts at %j starts at minute %d', (text, minute) => {
  expect(timeStrToMinutes(text)).toBe(minute);
});

test.each([
  [450, '07:30'],
  [450.5, '07:31'],
  [-20, '00:00'],
  [1440, '23:59'],
  [NaN, '--:--'],
  [null, '--:--'],
])('minute %d is shown as %s', (minute, text) => {
  expect(minutesToTimeStr(minute)).toBe(text);
});
