/*
 * Covers the pure rules of the offer: a damaged count or date is dropped while the state is kept,
 * an unreadable state counts as off, and dismissals hide the offer first for a while, then for
 * good.
 */
import { expect, test } from 'vitest';
import { afterDismiss, offerShowing, parseOffer } from './offerRules';

test.each([
  [null, null],
  ['on', { state: 'on', dismissals: 0 }],
  ['{"state":"on","dismissals":1,"until":"2026-05-01T00:00:00.000Z"}', { dismissals: 1 }],
  ['{"state":"on","dismissals":"1","until":5}', { state: 'on', dismissals: 0, until: undefined }],
  ['{"state":"maybe"}', { state: 'off', dismissals: 0 }],
  ['no JSON', { state: 'off', dismissals: 0 }],
])('reads the stored offer %j', (text, expected) => {
  const offer = parseOffer(text);
  if (expected) expect(offer).toMatchObject(expected);
  else expect(offer).toBeNull();
});

test('an offer that was declined comes back once, after 30 days', () => {
  const day = (days: number) => Date.parse('2026-03-01T08:00:00Z') + days * 86_400_000;
  const once = afterDismiss(parseOffer('on'), day(0));
  // Day 30 already shows, because the offer hides only while `until` is later than now.
  expect([0, 29, 30, 31].map((days) => offerShowing(once, day(days)))).toEqual([false, false, true, true]);
  // This dismissal is the second and so reaches the maximum: the state turns off and carries no
  // date to wait for.
  const twice = afterDismiss(once, day(30));
  expect(offerShowing(twice, day(3000))).toBe(false);
});
