import { Temporal } from 'temporal-polyfill';
import { compareTexts } from '@/core/compareTexts';
import { getBusinessDateOffset, isIsoDay } from '@/core/businessDay';
import type { BestDay } from '@/scheduling/bestDays';

// A week is seven days in a row, and week 0 begins today, whatever the weekday.

const MOST_PICKS = 3;

/** The week that holds the day; 0 for a past day too. */
export function quickAddWeekIndex(today: string, day: string): number {
  if (!isIsoDay(today) || !isIsoDay(day)) return 0;
  return Math.max(Math.floor(Temporal.PlainDate.from(today).until(day).days / 7), 0);
}

export const quickAddWeekDays = (today: string, index: number): string[] =>
  Array.from({ length: 7 }, (_, day) => getBusinessDateOffset(today, Math.max(index, 0) * 7 + day));

/**
 * The week's best days, in the order of their dates. Today is shown if it has room. `bestDays` has the best ones first.
 */
export function quickAddWeekPicks(
  bestDays: readonly BestDay[],
  weekDays: readonly string[],
  today: string,
): BestDay[] {
  const dates = bestDays.map(({ date }) => date);
  const ofWeek = bestDays.filter(({ date }, i) => weekDays.includes(date) && dates.indexOf(date) === i);
  const always = ofWeek.filter(({ date }) => date === today && weekDays[0] === today);
  return [...new Set([...always, ...ofWeek])]
    .slice(0, MOST_PICKS)
    .sort((a, b) => compareTexts(a.date, b.date));
}
