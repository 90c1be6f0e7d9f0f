/*
 * Pins the points at which the credits meter changes colour and the low-credits warning appears,
 * and the words shown for a refused setup. The cases sit on both sides of each limit, so a changed
 * comparison fails a test.
 */
import { expect, test } from 'vitest';
import { creditsMeter, creditsWarning, setupFailure } from './smsCredits';

test.each([
  ['just below a fifth left', 199, 250, 51, 80, 'success'],
  ['a fifth left', 200, 250, 50, 80, 'warning'],
  ['used up', 250, 250, 0, 100, 'danger'],
  ['used up, with bought ones left', 250, 250, 40, 100, 'warning'],
  ['more used than there are', 260, 250, 0, 100, 'danger'],
  ['none included', 3, 0, 0, 100, 'danger'],
])('the meter with %s', (_case, used, limit, left, percent, color) => {
  // 199 of 250 is 0.796: it rounds to 80 percent but stays green, as the colour goes by the
  // unrounded share. A limit of 0 counts as 1, so 3 used is a full meter.
  expect(creditsMeter({ used, limit, left })).toEqual({ percent, color });
});

test.each([
  [25, 0, undefined],
  [24, 0, 'Running low on texts this month.'],
  [25, 2, 'Running low on texts this month.'],
  [0, 0, "You're out of texts this month"],
])('with %i left and %i waiting it says: %s', (left, waiting, text) => {
  const usage = { month: '2025-04', sent: 0, used: 0, limit: 250, left };
  const packs = { left: 0, expiresAt: null, lastDay: null, waiting };
  // `?.` turns the null of "no warning" into undefined.
  expect(creditsWarning({ usage, packs })?.text).toBe(text);
});

test.each([
  ['setup_in_progress', 'Already setting up. Check again in a minute.'],
  ['au_number_missing', 'Could not finish: texting is not switched on yet'],
  ['no_contact_phone', 'Could not finish: add your contact phone number in Settings first'],
  // The usual words, "waiting for approval", don't fit a refused setup.
  ['sender_not_approved', 'Could not finish: something went wrong'],
])('a setup that is refused with "%s"', (code, words) => {
  expect(setupFailure(code)).toBe(words);
});
