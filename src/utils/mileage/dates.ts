import { Temporal } from 'temporal-polyfill';
import { daysFrom, getBusinessDateOffset, isIsoDay, mondayOf } from '@/core/businessDay';

// Days are texts such as "2025-04-10".

interface DayRange {
  start: string;
  /** Its last day */
  end: string;
}

export const shiftDay = (day: string, days: number): string =>
  isIsoDay(day) ? getBusinessDateOffset(day, days) : day;

export const clampDay = (day: string | null | undefined, today: string): string =>
  isIsoDay(day) && day <= today ? day : today;

export function weekRange(day: string): DayRange {
  const start = isIsoDay(day) ? mondayOf(day) : day;
  return { start, end: shiftDay(start, 6) };
}

export function monthRange(day: string): DayRange {
  if (!isIsoDay(day)) return { start: day, end: day };
  const first = Temporal.PlainDate.from(day).with({ day: 1 });
  return { start: first.toString(), end: first.with({ day: first.daysInMonth }).toString() };
}

/** The days whose trips are rebuilt: first the viewed day, then, with `week`, its week, and the last `lastDays` days */
export function rebuildPlan(
  day: string,
  today: string,
  { week, lastDays }: { week: boolean; lastDays: number },
): { now: string[]; later: string[] } {
  const later = [
    ...(week ? daysFrom(weekRange(day).start, 7) : []),
    ...daysFrom(shiftDay(today, 1 - lastDays), lastDays),
  ];
  return {
    now: day <= today ? [day] : [],
    later: [...new Set(later)].filter((each) => each !== day && each <= today),
  };
}
