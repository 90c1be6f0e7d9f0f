import { daysFrom, getBusinessDateOffset, isIsoDay, mondayOf } from '@/core/businessDay';
import type { TextKey } from '@/i18n/messages';

/** The days of a time sheet. */
export interface Range {
  first: string;
  mode: 'week' | 'fortnight';
}

const LENGTHS = { week: 7, fortnight: 14 };

export const lastDayOf = ({ first, mode }: Range): string => getBusinessDateOffset(first, LENGTHS[mode] - 1);

export const keyOf = (range: Range): string => `${range.first}|${lastDayOf(range)}`;

export const neighbourOf = ({ first, mode }: Range, direction: 1 | -1): Range => ({
  first: getBusinessDateOffset(first, direction * LENGTHS[mode]),
  mode,
});

export const weekOf = (day: string): Range => ({ first: mondayOf(day), mode: 'week' });

/** The ranges to choose with one tap. The fortnight ends with this week. */
export function presetRanges(today: string): { labelKey: TextKey; range: Range }[] {
  const thisWeek = weekOf(today);
  const lastWeek = neighbourOf(thisWeek, -1);
  return [
    { labelKey: 'timesheets.thisWeek', range: thisWeek },
    { labelKey: 'timesheets.lastWeek', range: lastWeek },
    { labelKey: 'timesheets.thisFortnight', range: { ...lastWeek, mode: 'fortnight' } },
  ];
}

const MOST_DAYS = 62;

/** Every day from the first to the last, up to 62; none if either is invalid. */
export function rangeDays(first: string, last: string): string[] {
  if (!isIsoDay(first) || !isIsoDay(last)) return [];
  return daysFrom(first, MOST_DAYS).filter((day) => day <= last);
}
