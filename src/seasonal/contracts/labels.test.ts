/*
 * Checks how dates and failures are worded, for two countries and two languages. The language is
 * set for the whole module, so it goes back to English after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { civilDateLabel, contractDate, contractDateTime, contractFailureText } from './labels';

afterEach(() => setLookupLanguage('en'));

/**
 * Intl may put a narrow no-break space before PM, which the plain space in the expected text
 * wouldn't match.
 */
const plain = (text: string) => text.replace(/\s/g, ' ');

// The tests run in Newfoundland's time, which is 3.5 hours behind UTC in winter.
test('a day stays that day on a phone in America, and a moment shows in the phone’s time', () => {
  setCachedCountry('US');
  const evening = '2026-03-06T01:15:00.123456+00:00';
  expect([contractDate('2026-03-05'), civilDateLabel('2026-03-05')]).toEqual(['Mar 5, 2026', 'Mar 5, 2026']);
  // 01:15 UTC less 3:30 is 21:45 the evening before, so only the label in UTC says March 6.
  expect([contractDate(evening), civilDateLabel(evening)]).toEqual(['Mar 5, 2026', 'Mar 6, 2026']);
  expect(plain(contractDateTime(evening))).toBe('Mar 5, 2026, 9:45 PM');
  setCachedCountry('AU');
  expect(contractDate(evening)).toBe('5 Mar 2026');
  setLookupLanguage('es');
  expect(contractDate(evening)).toBe('5 mar 2026');
});

// February 30 fails the check of the day; hour 99 passes that check and fails as a time.
test.each([null, undefined, '', 'soon', 'March 5, 2026', '2026-02-30', '2026-03-05T99:00Z'])(
  '%j is no date',
  (value) => {
    expect([contractDate(value), contractDateTime(value), civilDateLabel(value)]).toEqual(['', '', '']);
  },
);

test('a plan mismatch names its first reason, if there is one', () => {
  const start = 'This contract doesn’t match the seasonal plan:';
  const code = 'plan_mismatch';
  expect(contractFailureText({ ok: false, code, mismatches: ['payments', 'price'] })).toBe(
    `${start} the number of monthly payments is different.`,
  );
  expect(contractFailureText({ ok: false, code, mismatches: [] })).toBe(start);
});
