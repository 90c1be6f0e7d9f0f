import { expect, test } from 'vitest';
import { normalizeManualJobTime, storedManualJobTime, validateManualJobTime } from './manualTime';

test.each([
  ['7', '07:00'],
  ['7:30  pm', '19:30'],
  ['12 AM', '00:00'],
  ['12pm', '12:00'],
  [' 0:05 ', '00:05'],
])('"%s" is typed for %s', (text, time) => {
  expect(normalizeManualJobTime(text)).toBe(time);
});

test('what could mean another time is refused', () => {
  const refused = ['13pm', '0am', '24', '7.30', '7:5', '7:60', '07:30:00', '7p', ''];
  expect(refused.filter((text) => normalizeManualJobTime(text) !== null)).toEqual([]);
});

test.each([
  ['07:30:00.5', '07:30'],
  ['7:30', '07:30'],
  ['25:00', null],
  [null, null],
])('%s was stored for %s', (stored, time) => {
  expect(storedManualJobTime(stored)).toBe(time);
});

test.each([
  ['the text comes first', '', '', 'Nowhere/Here', 'invalid'],
  ['no such day', '9:00', '2025-02-30', 'Nowhere/Here', 'date'],
  ['no such zone', '9:00', '2025-02-28', 'Nowhere/Here', 'zone'],
  ['the hour that spring skips', '2:30', '2025-03-09', 'America/New_York', 'gap'],
  ['its end', '3:00', '2025-03-09', 'America/New_York', null],
  ['the hour that autumn repeats', '1:30', '2025-11-02', 'America/New_York', 'ambiguous'],
  ['its end', '2:00', '2025-11-02', 'America/New_York', null],
] as const)('a time on a day: %s', (_case, text, date, zone, error) => {
  expect(validateManualJobTime(text, date, zone).error).toBe(error);
});
