import { Temporal } from 'temporal-polyfill';
import { toDateKey } from '@/core/businessDay';
import { clockTime as clockTimeIn } from '../../supabase/functions/_shared/clockTime';
import { getDateLocale } from './locale';

// How people read days and times. Days are texts such as "2025-04-10", and moments have a time too.

type DayParts = Pick<Intl.DateTimeFormatOptions, 'weekday' | 'day' | 'month' | 'year'>;

const DAY_AND_MONTH = { day: 'numeric', month: 'short' } as const;
const SHORT_DAY = { weekday: 'short', ...DAY_AND_MONTH } as const;

/** In the order of the locale: "Thu 10 Apr", or "Thu, Apr 10" in North America */
export const localizedDay = (day: string, parts: DayParts = SHORT_DAY, locale = getDateLocale()): string =>
  new Date(day)
    .toLocaleDateString(locale, { ...parts, timeZone: 'UTC' })
    // Before a number, platforms disagree on this comma.
    .replace(/^([^\d,]+), (?=\d)/, '$1 ');

/** "10 Apr", or "Apr 10" in North America */
export const briefDay = (day: string, locale = getDateLocale()): string =>
  localizedDay(day, DAY_AND_MONTH, locale);

/** "10 Apr 2025", or "Apr 10, 2025" in North America */
export const mediumDay = (day: string, locale = getDateLocale()): string =>
  localizedDay(day, { ...DAY_AND_MONTH, year: 'numeric' }, locale);

// Except for `dateAndTime`, the functions below write a date's parts in the same order in all countries.

/** "Thu 10 Apr" in the phone's time zone, or an empty text for an invalid moment */
export function shortDayOnPhone(moment: string): string {
  const date = new Date(moment);
  return Number.isNaN(date.getTime()) ? '' : shortDay(toDateKey(date));
}

/** "Thu 10 Apr" */
export const shortDay = (day: string, locale = getDateLocale()): string => dayInWords(day, SHORT_DAY, locale);

/** "10 Apr", or an empty text without a day */
export const dayAndMonth = (day: string | null, locale = getDateLocale()): string =>
  day ? dayInWords(day, DAY_AND_MONTH, locale) : '';

/** "Thu 10" */
export const weekdayAndDay = (day: string): string =>
  dayInWords(day, { weekday: 'short', day: 'numeric' }, getDateLocale());

/** "Thursday 10 Apr" */
export const weekdayAndDate = (day: string, locale: string): string =>
  dayInWords(day, { weekday: 'long', ...DAY_AND_MONTH }, locale);

/** Sunday is 0: the first day of 2023 was a Sunday. */
export const nameOfWeekday = (weekday: number, length: 'short' | 'long', locale = getDateLocale()): string =>
  dayInWords(`2023-01-0${weekday + 1}`, { weekday: length }, locale);

/** Making a format takes far longer than using it, most of all on phones. */
const formats = new Map<string, Intl.DateTimeFormat>();

/** The parts that `options` names, in the same order, with blanks between them */
export function dayInWords(day: string, options: Intl.DateTimeFormatOptions, locale: string): string {
  const key = `${locale} ${JSON.stringify(options)}`;
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' });
  formats.set(key, format);
  const parts = format.formatToParts(new Date(day));
  return Object.keys(options)
    .flatMap((type) => parts.find((part) => part.type === type)?.value ?? [])
    .join(' ');
}

/** The words with non-breaking spaces */
export const onOneLine = (words: string): string => words.replaceAll(' ', '\u00A0');

/** Turns "07:05" or "07:05:00" into "7:05 am". Other texts stay as they are. */
export const clockTime = (time: string, locale = getDateLocale()): string => clockTimeIn(time, locale);

/** "7:05 am" in this time zone, or else the phone's. Empty for an invalid moment. */
export function timeOfDay(moment: string, timeZone?: string, locale = getDateLocale()): string {
  const date = new Date(moment);
  if (Number.isNaN(date.getTime())) return '';
  const there = Temporal.Instant.fromEpochMilliseconds(date.getTime()).toZonedDateTimeISO(
    timeZone ?? Temporal.Now.timeZoneId(),
  );
  return clockTime(there.toPlainTime().toString(), locale);
}

/** "10/4/25, 7:05 am" in Australia, "4/10/25, 7:05 AM" in the United States. Empty for an invalid moment. */
export function dateAndTime(moment: string, timeZone?: string, locale = getDateLocale()): string {
  const time = timeOfDay(moment, timeZone, locale);
  return time && `${new Date(moment).toLocaleDateString(locale, { dateStyle: 'short', timeZone })}, ${time}`;
}
