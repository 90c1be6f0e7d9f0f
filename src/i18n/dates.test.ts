import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import {
  briefDay,
  clockTime,
  dateAndTime,
  localizedDay,
  mediumDay,
  shortDay,
  shortDayOnPhone,
  timeOfDay,
} from './dates';
import { setLookupLanguage } from './messages';

beforeEach(() => setLookupLanguage('en'));

test.each([
  ['AU', 'en', 'Thu 3 Apr', '3 Apr', '3 Apr 2025', '7:05 pm'],
  ['NZ', 'en', 'Thu 3 Apr', '3 Apr', '3 Apr 2025', '7:05 pm'],
  ['GB', 'en', 'Thu 3 Apr', '3 Apr', '3 Apr 2025', '7:05 pm'],
  ['US', 'en', 'Thu, Apr 3', 'Apr 3', 'Apr 3, 2025', '7:05 PM'],
  ['CA', 'en', 'Thu, Apr 3', 'Apr 3', 'Apr 3, 2025', '7:05 p.m.'],
  ['US', 'es', 'jue 3 abr', '3 abr', '3 abr 2025', '7:05 p.m.'],
] as const)('a day and a time in %s, in "%s"', (country, language, ...expected) => {
  setCachedCountry(country);
  setLookupLanguage(language);
  const day = '2025-04-03';
  // The phone is in Newfoundland.
  const time = timeOfDay('2025-04-03T09:05:00Z', 'Australia/Brisbane');
  expect([localizedDay(day), briefDay(day), mediumDay(day), time]).toEqual(expected);
});

test('a long day has all its words', () => {
  const parts = { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' } as const;
  setCachedCountry('US');
  expect(localizedDay('2025-04-03', parts)).toBe('Thursday, April 3, 2025');
  setLookupLanguage('es');
  expect(localizedDay('2025-04-03', parts)).toBe('jueves 3 de abril de 2025');
});

test('a moment has the day and the time of its zone', () => {
  setCachedCountry('US');
  const moment = '2025-04-03T15:00:00Z';
  expect([timeOfDay(moment), dateAndTime(moment)]).toEqual(['12:30 PM', '4/3/25, 12:30 PM']);
  expect(dateAndTime(moment, 'Australia/Sydney')).toBe('4/4/25, 2:00 AM');
  expect([timeOfDay('soon'), dateAndTime('')]).toEqual(['', '']);
});

test.each([
  ['00:05', '12:05 AM'],
  ['06:00', '6:00 AM'],
  ['12:00', '12:00 PM'],
  ['14:30:00', '2:30 PM'],
  ['9:30', '9:30'],
  ['24:00', '24:00'],
  ['', ''],
])('the clock time "%s" reads "%s"', (time, text) => {
  setCachedCountry('US');
  expect(clockTime(time)).toBe(text);
});

test('the half of the day is whole where the platform splits it at its full stops', () => {
  setCachedCountry('CA');
  const { prototype } = Intl.DateTimeFormat;
  const formatToParts: Intl.DateTimeFormat['formatToParts'] = Reflect.get(prototype, 'formatToParts');
  vi.spyOn(prototype, 'formatToParts').mockImplementation(function (this: Intl.DateTimeFormat, date) {
    return formatToParts.call(this, date).map((part) => ({ ...part, value: part.value.split('.')[0]! }));
  });
  expect(clockTime('09:30')).toBe('9:30 a.m.');
  vi.restoreAllMocks();
});

test('a long list makes one format for its days, as phones take long to make each', () => {
  const make = vi.spyOn(Intl, 'DateTimeFormat');
  // In Newfoundland, the next day begins at 02:30 UTC.
  const moments = Array.from({ length: 100 }, (_, minute) => Date.UTC(2025, 3, 4, 1, minute));
  const days = moments.map((moment) => shortDayOnPhone(new Date(moment).toISOString()));
  expect([days[0], days[89], days[90]]).toEqual(['Thu 3 Apr', 'Thu 3 Apr', 'Fri 4 Apr']);
  expect(shortDay('2025-04-04')).toBe('Fri 4 Apr');
  expect(make.mock.calls.length).toBeLessThan(2);
  vi.restoreAllMocks();
});
