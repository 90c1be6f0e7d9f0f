import { getDateLocale } from './locale';

const SHORT_DAY = { weekday: 'short', day: 'numeric', month: 'short' } as const;

/** "Thu 10 Apr" on the phone's calendar, or an empty text for what is no date. */
export function shortDate(moment: string): string {
  const date = new Date(moment);
  if (Number.isNaN(date.getTime())) return '';
  return inWords(date, SHORT_DAY);
}

/** "7:05 am" of a moment, by the phone's clock */
export const timeOfDay = (moment: string): string =>
  new Date(moment).toLocaleTimeString(getDateLocale(), { hour: 'numeric', minute: '2-digit' });

/** "Thu 10 Apr" of a day such as "2025-04-10" */
export const shortDay = (day: string, locale = getDateLocale()): string => dayInWords(day, SHORT_DAY, locale);

/** "10 Apr" of a day such as "2025-04-10", or an empty text without one */
export const dayAndMonth = (day: string | null, locale = getDateLocale()): string =>
  day ? dayInWords(day, { day: 'numeric', month: 'short' }, locale) : '';

/** "Thu 10" of a day such as "2025-04-10" */
export const weekdayAndDay = (day: string): string =>
  dayInWords(day, { weekday: 'short', day: 'numeric' }, getDateLocale());

/** "Tuesday 4 Mar" of a day such as "2025-03-04" */
export const weekdayAndDate = (day: string, locale: string): string =>
  dayInWords(day, { weekday: 'long', day: 'numeric', month: 'short' }, locale);

/** 0 is Sunday, as was the first day of 2023. */
export const nameOfWeekday = (weekday: number, length: 'short' | 'long', locale = getDateLocale()): string =>
  dayInWords(`2023-01-0${weekday + 1}`, { weekday: length }, locale);

/** "4 Mar" of a day such as "2025-03-04", or "Mar 4", as the country writes it */
export const briefDay = (day: string, locale: string): string =>
  new Date(day).toLocaleDateString(locale, { day: 'numeric', month: 'short', timeZone: 'UTC' });

/** "4 Mar 2025" of a day such as "2025-03-04", or "Mar 4, 2025", as the country writes it */
export const mediumDay = (day: string, locale = getDateLocale()): string =>
  new Date(day).toLocaleDateString(locale, { dateStyle: 'medium', timeZone: 'UTC' });

/** The parts of a day such as "2025-03-04" that the options name, in their order */
export const dayInWords = (day: string, options: Intl.DateTimeFormatOptions, locale: string): string =>
  inWords(new Date(day), { ...options, timeZone: 'UTC' }, locale);

/** The same words, which no line can end between */
export const onOneLine = (words: string): string => words.replaceAll(' ', '\u00A0');

/** The parts in the order of the options, with blanks between them */
function inWords(date: Date, options: Intl.DateTimeFormatOptions, locale = getDateLocale()): string {
  const parts = new Intl.DateTimeFormat(locale, options).formatToParts(date);
  return Object.keys(options)
    .flatMap((type) => parts.find((part) => part.type === type)?.value ?? [])
    .join(' ');
}
