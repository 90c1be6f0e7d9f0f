import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/app/businessDay';

export type CalendarView = 'week' | 'month';

/** So many weeks or months later. Where the month is too short for the day, it is the month's last. */
export const shiftCalendarDate = (day: string, steps: number, view: CalendarView): string =>
  isIsoDay(day)
    ? Temporal.PlainDate.from(day)
        .add(view === 'week' ? { weeks: steps } : { months: steps })
        .toString()
    : day;

/** The days of the month's weeks, Monday to Sunday, so also some of its neighbours'. */
export function calendarMonthDays(day: string): string[] {
  if (!isIsoDay(day)) return [];
  const first = Temporal.PlainDate.from(day).with({ day: 1 });
  const before = first.dayOfWeek - 1;
  const weeks = Math.ceil((before + first.daysInMonth) / 7);
  return Array.from({ length: weeks * 7 }, (_, index) => first.add({ days: index - before }).toString());
}
