import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { dayInWords } from '@/i18n/dates';

export type CalendarView = 'week' | 'month';

/** Moves a day by `steps` weeks or months. If the new month is too short, returns its last day. */
export const shiftCalendarDate = (day: string, steps: number, view: CalendarView): string =>
  isIsoDay(day)
    ? Temporal.PlainDate.from(day)
        .add(view === 'week' ? { weeks: steps } : { months: steps })
        .toString()
    : day;

/** All days of the weeks in the day's month, Monday to Sunday. Some are of the months before and after. */
export function calendarMonthDays(day: string): string[] {
  if (!isIsoDay(day)) return [];
  const first = Temporal.PlainDate.from(day).with({ day: 1 });
  const before = first.dayOfWeek - 1;
  const weeks = Math.ceil((before + first.daysInMonth) / 7);
  return Array.from({ length: weeks * 7 }, (_, index) => first.add({ days: index - before }).toString());
}

/** Like `calendarMonthDays`, but a list for each week. */
export function calendarMonthWeeks(day: string): string[][] {
  const days = calendarMonthDays(day);
  return Array.from({ length: days.length / 7 }, (_, week) => days.slice(week * 7, week * 7 + 7));
}

/** "October 2026", or the seven days from this one on: "5–11 Oct 2026". */
export function calendarRangeLabel(day: string, view: CalendarView, locale: string): string {
  if (!isIsoDay(day)) return day;
  if (view === 'month') return dayInWords(day, { month: 'long', year: 'numeric' }, locale);
  const first = Temporal.PlainDate.from(day);
  const last = first.add({ days: 6 });
  const dayAndMonth = (date: Temporal.PlainDate) =>
    dayInWords(date.toString(), { day: 'numeric', month: 'short' }, locale);
  const end = `${dayAndMonth(last)} ${last.year}`;
  if (first.year !== last.year) return `${dayAndMonth(first)} ${first.year} – ${end}`;
  return first.month === last.month ? `${first.day}–${end}` : `${dayAndMonth(first)} – ${end}`;
}

const clampCalendarIndex = (value: number, length: number): number =>
  Number.isFinite(value) && length > 0 ? Math.max(0, Math.min(length - 1, Math.round(value))) : 0;

/** The index of the column nearest to the left edge of a strip, by its scroll offset. */
export const calendarIndexFromOffset = (offset: number, width: number, length: number): number =>
  width > 0 ? clampCalendarIndex(offset / width, length) : 0;

export function calendarIndexForDate(
  day: string | null | undefined,
  days: readonly string[],
  fallback: number,
): number {
  const index = day ? days.indexOf(day) : -1;
  return index >= 0 ? index : clampCalendarIndex(fallback, days.length);
}
