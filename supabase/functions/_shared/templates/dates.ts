import { z } from 'zod';

const DATE_LOCALES = new Map([
  ['US', 'en-US'],
  ['CA', 'en-CA'],
  ['NZ', 'en-NZ'],
  ['GB', 'en-GB'],
  ['UK', 'en-GB'],
]);

export const clientDateLocaleTag = (country?: string | null): string =>
  DATE_LOCALES.get(country?.toUpperCase() ?? '') ?? 'en-AU';

function inLocale(
  text: string | null | undefined,
  localeTag: string,
  parts: Intl.DateTimeFormatOptions,
): string {
  const day = z.iso.date().safeParse(text?.slice(0, 10)).data;
  return day ? new Date(day).toLocaleDateString(localeTag, { ...parts, timeZone: 'UTC' }) : '';
}

/** "Thursday"; empty for what is no day. */
export const messageWeekday = (day: string | null | undefined, localeTag: string): string =>
  inLocale(day, localeTag, { weekday: 'long' });

/** "Monday, Oct 6" in the US; empty for what is no day. */
export const messageDate = (day: string | null | undefined, localeTag: string): string =>
  inLocale(day, localeTag, { weekday: 'long', day: 'numeric', month: 'short' });
