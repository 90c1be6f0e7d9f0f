import { Temporal } from 'temporal-polyfill';
import { isIsoDay, toDateKey } from '@/core/businessDay';
import { dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import type { SeasonProblem } from './schedule';

// How the screens of seasons write days.

type Text = string | null | undefined;

/** "5 Mar", with the year unless it is this one. Empty for an invalid date. */
export const shortDate = (text: Text): string => written(text, { day: 'numeric', month: 'short' });

/** "Thu 5 Mar", otherwise like `shortDate`. */
export const visitDate = (text: Text): string =>
  written(text, { weekday: 'short', day: 'numeric', month: 'short' });

const PROBLEM_KEYS: Record<SeasonProblem, TextKey> = {
  too_long: 'quickAdd.seasonalTooLong',
  too_small: 'quickAdd.seasonalTotalTooSmall',
  billed_late: 'quickAdd.seasonalFirstBillPassed',
};

export const seasonProblemText = (problem: SeasonProblem): string => t(PROBLEM_KEYS[problem]);

/** At least 0. Also 0 for an invalid date. */
export function daysBetween(from: Text, to: Text): number {
  const [first, last] = [dayOnPhone(from), dayOnPhone(to)];
  return first && last ? Math.max(Temporal.PlainDate.from(first).until(last).days, 0) : 0;
}

function written(text: Text, parts: Intl.DateTimeFormatOptions): string {
  const day = dayOnPhone(text);
  if (!day) return '';
  const isThisYear = day.slice(0, 4) === toDateKey().slice(0, 4);
  return dayInWords(day, isThisYear ? parts : { ...parts, year: 'numeric' }, getDateLocale());
}

/** A plain day as it is, or a moment's day in the phone's time zone. */
function dayOnPhone(text: Text): string | null {
  const day = text?.slice(0, 10);
  if (!text || !isIsoDay(day)) return null;
  if (text === day) return day;
  const moment = new Date(text);
  return Number.isNaN(moment.getTime()) ? null : toDateKey(moment);
}
