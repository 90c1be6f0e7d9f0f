import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { formatDistance, getCountryLabel, getDateLocale, getDeviceTimezone, getRegion } from './locale';
import { setLookupLanguage } from './messages';

const phone = vi.hoisted(() => ({
  locales: [] as { regionCode: string | null; measurementSystem: string | null }[],
  zone: null as string | null,
}));
vi.mock('@/platform/locale', () => ({
  getDeviceLocales: () => phone.locales,
  getCalendarTimezone: () => phone.zone,
}));

const phoneIn = (regionCode: string | null, measurementSystem: string | null = null) => {
  phone.locales = [{ regionCode, measurementSystem }];
};

beforeEach(() => {
  phone.locales = [];
  setCachedCountry(null);
  setLookupLanguage('en');
});

test.each([
  ['the country asked for', 'IE', 'GB', 'US', 'en-AU'],
  ["the business's country", undefined, 'GB', 'US', 'en-GB'],
  ["the phone's region", undefined, null, 'US', 'en-US'],
  ['nothing else known', undefined, null, null, 'en-AU'],
])('dates are written by %s', (_case, asked, business, region, expected) => {
  setCachedCountry(business);
  phoneIn(region);
  expect(getDateLocale(asked)).toBe(expected);
  setLookupLanguage('es');
  expect(getDateLocale(asked)).toBe('es-419');
});

test.each([
  ['US', null, '6.2 mi'],
  ['US', 'us', '6.2 mi'],
  ['US', 'metric', '10.0 km'],
  ['GB', 'uk', '10.0 km'],
  ['AU', null, '10.0 km'],
])('a phone in %s that measures in %j shows %s', (region, system, expected) => {
  phoneIn(region, system);
  expect(formatDistance(10)).toBe(expected);
});

test('a phone that names no locale counts as Australian', () => {
  expect(getRegion()).toBe('AU');
  expect(formatDistance(5)).toBe('5.0 km');
});

test('without a calendar the time zone is that of the date formatter', () => {
  expect(getDeviceTimezone()).toBe('America/St_Johns');
  phone.zone = 'Australia/Perth';
  expect(getDeviceTimezone()).toBe('Australia/Perth');
});

test('countries are named in the language in force', () => {
  setLookupLanguage('es');
  expect(['US', 'IE', ''].map(getCountryLabel)).toEqual(['Estados Unidos', 'IE', '']);
});
