import { type DayText, dayTextOf, fromDayNumber, parseIsoDay, toDayNumber, weekdayOf } from './days.ts';

// Business days as the cooling-off rule of the United States counts them: all but Sundays and federal holidays.

const [SUNDAY, MONDAY, THURSDAY, SATURDAY] = [0, 1, 4, 6];

function nthWeekday(year: number, month: number, weekday: number, nth: number): number {
  const first = toDayNumber({ year, month, day: 1 });
  return first + ((weekday - weekdayOf(first) + 7) % 7) + (nth - 1) * 7;
}

function lastMondayOfMay(year: number): number {
  const last = toDayNumber({ year, month: 5, day: 31 });
  return last - ((weekdayOf(last) - MONDAY + 7) % 7);
}

/** The date itself, and the weekday on which it is observed when it falls on a weekend. */
function dateAndObserved(year: number, month: number, day: number): number[] {
  const date = toDayNumber({ year, month, day });
  const shift = { [SATURDAY]: -1, [SUNDAY]: 1 }[weekdayOf(date)] ?? 0;
  return [date, date + shift];
}

const holidaysByYear = new Map<number, Set<number>>();

function federalHolidays(year: number): Set<number> {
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

const isHoliday = (dayNumber: number): boolean =>
  federalHolidays(fromDayNumber(dayNumber).year).has(dayNumber);

export function isUsFederalHoliday(day: DayText): boolean {
  const date = parseIsoDay(day);
  return date !== null && isHoliday(toDayNumber(date));
}

/** The day itself doesn't count. */
export function addBusinessDays(day: DayText, count: number): string | null {
  const date = parseIsoDay(day);
  if (!date || !Number.isInteger(count) || count < 1) return null;
  let current = toDayNumber(date);
  for (let left = count; left > 0;) {
    current++;
    if (weekdayOf(current) !== SUNDAY && !isHoliday(current)) left--;
  }
  return dayTextOf(current);
}
