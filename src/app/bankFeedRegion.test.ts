import { expect, onTestFinished, test, vi } from 'vitest';
import { getRegion } from '@/core/backend/state';
import { setCachedCountry } from '@/core/identity';
import { setLookupLanguage } from '@/i18n/messages';
import { feedMoney } from '@/bankfeed/live/feedTexts';
import {
  bankFeedCountry,
  bankFeedFunction,
  bankFeedMoneyLocale,
  bankFeedRowCurrency,
} from './bankFeedRegion';

vi.mock('@/core/backend/state', { spy: true });

function inRegion(region: 'AU' | 'US' | 'UK', country: string | null) {
  vi.mocked(getRegion).mockReturnValue(region);
  setCachedCountry(country);
}

test.each([
  ['US', 'AU', 'US', 'bank-feed-link', 'es-US'],
  ['AU', 'AU', 'AU', 'bank-feed-au', 'es-419'],
  ['AU', 'GB', null, 'bank-feed-link', 'es-US'],
  ['AU', null, null, 'bank-feed-link', 'es-US'],
  ['UK', 'GB', null, 'bank-feed-link', 'es-US'],
] as const)('the feed of a business in region %s and country %s', (region, country, feed, name, locale) => {
  inRegion(region, country);
  expect([bankFeedCountry(), bankFeedFunction(), bankFeedMoneyLocale('es')]).toEqual([feed, name, locale]);
});

test.each([
  [undefined, 'AUD'],
  ['', 'AUD'],
  [' nzd ', 'NZD'],
  ['A1D', 'XXX'],
  ['EURO', 'XXX'],
  ['EU', 'XXX'],
])('a line whose currency is %j', (code, currency) => {
  inRegion('AU', 'AU');
  expect(bankFeedRowCurrency(code)).toBe(currency);
});

test('in Spanish too, only another currency is named beside an amount', () => {
  inRegion('AU', 'AU');
  setLookupLanguage('es');
  onTestFinished(() => setLookupLanguage('en'));
  expect([feedMoney(9500, 'AUD'), feedMoney(9500, 'USD')]).toEqual(['$95.00', 'USD\u00A095.00']);
});
