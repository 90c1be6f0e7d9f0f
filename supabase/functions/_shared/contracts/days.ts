import { Temporal } from 'temporal-polyfill';

// Calendar days of contracts, as "2026-03-31". They are the same on phones and servers, as no time zone is involved.

export type DayText = string | null | undefined;

const LONGEST_CONTRACT_MONTHS = 60;

/** Null for anything but a day that exists. */
export function parseIsoDay(value: unknown): Temporal.PlainDate | null {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return null;
  try {
    return Temporal.PlainDate.from(value);
  } catch {
    return null;
  }
}

/** Negative when the second day is the earlier one. */
export function daysBetween(from: DayText, to: DayText): number | null {
  const [start, end] = [parseIsoDay(from), parseIsoDay(to)];
  return start && end && start.until(end).days;
}

function added(day: DayText, duration: Temporal.DurationLike): string | null {
  const isWhole = Object.values(duration).every(Number.isInteger);
  return (isWhole && parseIsoDay(day)?.add(duration).toString()) || null;
}

export const addDays = (day: DayText, days: number): string | null => added(day, { days });

/** The 31st becomes the last day of a shorter month. */
export const addMonths = (day: DayText, months: number): string | null => added(day, { months });

/** The last day of a contract over whole months, 1 to 60: from 1 March for 6 months, 31 August. */
export const contractEndDate = (start: DayText, months: number): string | null =>
  months >= 1 && months <= LONGEST_CONTRACT_MONTHS ? addDays(addMonths(start, months), -1) : null;

/** The fewest months, 1 to 60, that reach the end. */
export function contractMonths(start: DayText, end: DayText): number | null {
  const days = daysBetween(start, end);
  if (days === null || days < 0) return null;
  for (let months = 1; months <= LONGEST_CONTRACT_MONTHS; months++) {
    if (daysBetween(end, contractEndDate(start, months))! >= 0) return months;
  }
  return null;
}
