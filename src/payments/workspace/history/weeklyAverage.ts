import type { Temporal } from 'temporal-polyfill';
import { getTaxConfig } from '@/i18n/tax';

type Moment = Temporal.ZonedDateTime;

/** The first day of the tax year: in GB 6 April, though the list's periods begin on 1 April. */
export function getTaxYearStart(country: string | null | undefined, now: Moment): Moment {
  const { fyStartMonth: month, fyStartDay: day = 1 } = getTaxConfig(country);
  const inThisYear = now.with({ month, day });
  return (now.dayOfYear < inThisYear.dayOfYear ? inThisYear.subtract({ years: 1 }) : inThisYear).startOfDay();
}

/** Not rounded, and at least 1. */
export const getWeeksElapsed = (start: Moment, now: Moment): number =>
  Math.max(1, start.until(now).total({ unit: 'weeks', relativeTo: start }));

export const computeWeeklyAverage = (total: number, weeks: number): number =>
  Number.isFinite(total) && total > 0 ? Math.round(total / Math.max(1, weeks)) : 0;
