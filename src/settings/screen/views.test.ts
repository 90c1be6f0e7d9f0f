/*
 * Checks which view a link leads to and which settings a search finds.
 */
import { expect, test } from 'vitest';
import { matchingSettings } from './search';
import { deepLinkView } from './views';

// The bank focus matters only for "payments". "constructor" must give null although every object
// inherits that name.
test.each([
  ['payments', false, 'paid'],
  ['payments', true, 'banktax'],
  ['hours', true, 'hours'],
  ['work', false, 'hours'],
  ['notifications', false, 'alerts'],
  ['account', false, 'index'],
  ['bankfeeds', false, null],
  ['constructor', false, null],
])('a link to "%s", with the bank in focus: %s, leads to %s', (section, focusBank, view) => {
  expect(deepLinkView(section, focusBank)).toBe(view);
});

// Null means that nothing was searched for; an empty list means that nothing matched.
test.each([
  ['', null],
  ['  ', null],
  ['ban', ['banktax', 'bankfeeds']],
  ['taxes', ['banktax']],
  ['Dark mode ', ['appearance']],
  ['my bank', []],
])('"%s" finds %j', (typed, found) => {
  const matches = matchingSettings(typed);
  expect(matches && [...matches]).toEqual(found);
});
