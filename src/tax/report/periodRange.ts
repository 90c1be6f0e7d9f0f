import { Temporal } from 'temporal-polyfill';
import { getIsoDateInTz, isIsoDay } from '@/core/businessDay';
import { mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';

/** In the order in which the tax screen offers them. */
export const REPORT_PERIODS = ['q1', 'q2', 'q3', 'q4', 'this_year', 'last_year', 'custom'] as const;
export type ReportPeriod = (typeof REPORT_PERIODS)[number];

/** The first and last day, as "2025-07-01". */
export interface DayRange {
  startKey: string;
  endKey: string;
}

/** "1 July 2025 – 30 June 2026" */
export function daysInWords({ startKey, endKey }: DayRange, country?: string | null): string {
  const locale = getDateLocale(country);
  return `${mediumDay(startKey, locale)} – ${mediumDay(endKey, locale)}`;
}

const FIRST_MONTHS = { q1: 0, q2: 3, q3: 6, q4: 9, this_year: 0, last_year: -12 };

/**
 * The first and last day of a period. For a quarter that hasn't begun, last year's quarter is used. For "custom",
 * returns the typed `first` and `last`, or null for an incomplete date. `startMonth` is the financial year's first
 * month: 1 is January.
 */
export function periodRange(
  period: ReportPeriod,
  startMonth: number,
  zone: string,
  first: string,
  last: string,
  now = new Date(),
): { [Key in keyof DayRange]: string | null } {
  if (period === 'custom') return { startKey: dayIn(first), endKey: dayIn(last) };
  const today = Temporal.PlainDate.from(getIsoDateInTz(zone, now));
  const monthsPassed = (today.month - startMonth + 12) % 12;
  const monthsIn = FIRST_MONTHS[period];
  const monthsAhead = (monthsIn > monthsPassed ? monthsIn - 12 : monthsIn) - monthsPassed;
  const start = today.with({ day: 1 }).add({ months: monthsAhead });
  const end = start.add({ months: period.startsWith('q') ? 3 : 12 }).subtract({ days: 1 });
  return { startKey: start.toString(), endKey: end.toString() };
}

function dayIn(typed: string): string | null {
  const day = typed.trim();
  return isIsoDay(day) ? day : null;
}

export function validRange({ startKey, endKey }: ReturnType<typeof periodRange>): DayRange | null {
  return startKey && endKey && startKey <= endKey ? { startKey, endKey } : null;
}
