import { Temporal } from 'temporal-polyfill';
import { type DayText, parseIsoDay } from './days.ts';

// Business days as the cooling-off rule of the United States counts them: all but Sundays and federal holidays.

const [MONDAY, THURSDAY, SATURDAY, SUNDAY] = [1, 4, 6, 7];

function nthWeekday(year: number, month: number, weekday: number, nth: number): string {
  const first = Temporal.PlainDate.from({ year, month, day: 1 });
  return first.add({ days: ((weekday - first.dayOfWeek + 7) % 7) + (nth - 1) * 7 }).toString();
}

function lastMondayOfMay(year: number): string {
  const last = Temporal.PlainDate.from({ year, month: 5, day: 31 });
  return last.subtract({ days: last.dayOfWeek - MONDAY }).toString();
}

/** The date itself, and the weekday on which it is observed when it falls on a weekend. */
function dateAndObserved(year: number, month: number, day: number): string[] {
  const date = Temporal.PlainDate.from({ year, month, day });
  const days = { [SATURDAY]: -1, [SUNDAY]: 1 }[date.dayOfWeek] ?? 0;
  return [date, date.add({ days })].map(String);
}

const holidaysByYear = new Map<number, Set<string>>();

function federalHolidays(year: number): Set<string> {
  const known = holidaysByYear.get(year);
  if (known) return known;
  const [, newYearObserved] = dateAndObserved(year + 1, 1, 1);
  const holidays = new Set([
    ...dateAndObserved(year, 1, 1),
    nthWeekday(year, 1, MONDAY, 3), // Martin Luther King Jr.
    nthWeekday(year, 2, MONDAY, 3), // Washington's birthday
    lastMondayOfMay(year), // Memorial Day
    ...dateAndObserved(year, 6, 19), // Juneteenth
    ...dateAndObserved(year, 7, 4), // Independence Day
    nthWeekday(year, 9, MONDAY, 1), // Labor Day
    nthWeekday(year, 10, MONDAY, 2), // Columbus Day
    ...dateAndObserved(year, 11, 11), // Veterans Day
    nthWeekday(year, 11, THURSDAY, 4), // Thanksgiving
    ...dateAndObserved(year, 12, 25),
    newYearObserved!, // 31 December, when the next year begins on a Saturday
  ]);
  holidaysByYear.set(year, holidays);
  return holidays;
}

const isHoliday = (date: Temporal.PlainDate): boolean => federalHolidays(date.year).has(date.toString());

export function isUsFederalHoliday(day: DayText): boolean {
  const date = parseIsoDay(day);
  return date !== null && isHoliday(date);
}

/** The day itself doesn't count. */
export function addBusinessDays(day: DayText, count: number): string | null {
  let date = parseIsoDay(day);
  if (!date || !Number.isInteger(count) || count < 1) return null;
  for (let left = count; left > 0;) {
    date = date.add({ days: 1 });
    if (date.dayOfWeek !== SUNDAY && !isHoliday(date)) left--;
  }
  return date.toString();
}
