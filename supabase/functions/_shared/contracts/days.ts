// Calendar days of contracts, as "2026-03-31". Phones and servers must work out the same days, so none of this
// asks the platform's dates or its time zone.

export interface CivilDate {
  year: number;
  month: number;
  day: number;
}

export type DayText = string | null | undefined;

const LONGEST_CONTRACT_MONTHS = 60;

const isLeapYear = (year: number): boolean => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;

function monthLength(year: number, month: number): number {
  if (month === 2) return isLeapYear(year) ? 29 : 28;
  return [4, 6, 9, 11].includes(month) ? 30 : 31;
}

/** Null for anything but a day that exists. */
export function parseIsoDay(value: unknown): CivilDate | null {
  const digits = typeof value === 'string' && /^(\d{4})-(\d{2})-(\d{2})$/.exec(value);
  if (!digits) return null;
  const [year, month, day] = digits.slice(1).map(Number) as [number, number, number];
  return month >= 1 && month <= 12 && day >= 1 && day <= monthLength(year, month)
    ? { year, month, day }
    : null;
}

const twoDigits = (value: number): string => String(value).padStart(2, '0');
const textOf = ({ year, month, day }: CivilDate): string => `${year}-${twoDigits(month)}-${twoDigits(day)}`;

// Years are counted from 1 March here, so that a leap day is the last day of its year. Eras of 400 years are all
// equally long.
const DAYS_OF_ERA = 146_097;
const FROM_YEAR_0_TO_1970 = 719_468;

/** Days since 1 January 1970, which is day 0. */
export function toDayNumber({ year, month, day }: CivilDate): number {
  const marchYear = month <= 2 ? year - 1 : year;
  const era = Math.floor(marchYear / 400);
  const yearOfEra = marchYear - era * 400;
  const dayOfYear = Math.floor((153 * ((month + 9) % 12) + 2) / 5) + day - 1;
  const dayOfEra = yearOfEra * 365 + Math.floor(yearOfEra / 4) - Math.floor(yearOfEra / 100) + dayOfYear;
  return era * DAYS_OF_ERA + dayOfEra - FROM_YEAR_0_TO_1970;
}

export function fromDayNumber(number: number): CivilDate {
  const days = number + FROM_YEAR_0_TO_1970;
  const era = Math.floor(days / DAYS_OF_ERA);
  const dayOfEra = days - era * DAYS_OF_ERA;
  const leapDays =
    Math.floor(dayOfEra / 1460) - Math.floor(dayOfEra / 36_524) + Math.floor(dayOfEra / 146_096);
  const yearOfEra = Math.floor((dayOfEra - leapDays) / 365);
  const dayOfYear = dayOfEra - (365 * yearOfEra + Math.floor(yearOfEra / 4) - Math.floor(yearOfEra / 100));
  const marchMonth = Math.floor((5 * dayOfYear + 2) / 153);
  const month = marchMonth < 10 ? marchMonth + 3 : marchMonth - 9;
  return {
    year: era * 400 + yearOfEra + (month <= 2 ? 1 : 0),
    month,
    day: dayOfYear - Math.floor((153 * marchMonth + 2) / 5) + 1,
  };
}

/** 0 is Sunday. */
export const weekdayOf = (dayNumber: number): number => (((dayNumber + 4) % 7) + 7) % 7;

export const dayTextOf = (dayNumber: number): string => textOf(fromDayNumber(dayNumber));

/** Negative when the second day is the earlier one. */
export function daysBetween(from: DayText, to: DayText): number | null {
  const [start, end] = [parseIsoDay(from), parseIsoDay(to)];
  return start && end ? toDayNumber(end) - toDayNumber(start) : null;
}

export function addDays(day: DayText, days: number): string | null {
  const date = parseIsoDay(day);
  return date && Number.isInteger(days) ? dayTextOf(toDayNumber(date) + days) : null;
}

function monthsLater({ year, month, day }: CivilDate, months: number): CivilDate {
  const total = year * 12 + (month - 1) + months;
  const target = { year: Math.floor(total / 12), month: (((total % 12) + 12) % 12) + 1 };
  return { ...target, day: Math.min(day, monthLength(target.year, target.month)) };
}

/** The 31st becomes the last day of a shorter month. */
export function addMonths(day: DayText, months: number): string | null {
  const date = parseIsoDay(day);
  return date && Number.isInteger(months) ? textOf(monthsLater(date, months)) : null;
}

/** The last day of a contract over whole months, 1 to 60: from 1 March for 6 months, 31 August. */
export function contractEndDate(start: DayText, months: number): string | null {
  const date = parseIsoDay(start);
  if (!date || !Number.isInteger(months) || months < 1 || months > LONGEST_CONTRACT_MONTHS) return null;
  return dayTextOf(toDayNumber(monthsLater(date, months)) - 1);
}

/** The fewest months, 1 to 60, that reach the end. */
export function contractMonths(start: DayText, end: DayText): number | null {
  const days = daysBetween(start, end);
  if (days === null || days < 0) return null;
  for (let months = 1; months <= LONGEST_CONTRACT_MONTHS; months++) {
    if (daysBetween(end, contractEndDate(start, months))! >= 0) return months;
  }
  return null;
}
