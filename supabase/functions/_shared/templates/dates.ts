import { z } from 'zod';
import { daysBetween } from '../businessDay.ts';
import { normalizeBusinessCountry } from '../country.ts';

export const clientDateLocaleTag = (country?: string | null): string =>
  `en-${normalizeBusinessCountry(country) ?? 'AU'}`;

function inLocale(
  text: string | null | undefined,
  localeTag: string,
  parts: Intl.DateTimeFormatOptions,
): string {
  const day = z.iso.date().safeParse(text?.slice(0, 10)).data;
  return day ? new Date(day).toLocaleDateString(localeTag, { ...parts, timeZone: 'UTC' }) : '';
}

/** "Thursday", or empty without a valid day. */
export const messageWeekday = (day: string | null | undefined, localeTag: string): string =>
  inLocale(day, localeTag, { weekday: 'long' });

/** "Thursday" within the next six days, else "Thursday, Oct 9" */
export function messageDay(day: string, today: string, localeTag: string): string {
  const daysAhead = daysBetween(today, day);
  return (daysAhead > 0 && daysAhead <= 6 ? messageWeekday : messageDate)(day, localeTag);
}

/** "Monday, Oct 6" in the US, or empty without a valid day. */
export const messageDate = (day: string | null | undefined, localeTag: string): string =>
  inLocale(day, localeTag, { weekday: 'long', day: 'numeric', month: 'short' });
