import { isoDayWeekday } from '@/core/businessDay';
import { capitalized } from '@/i18n/capitalized';
import { nameOfWeekday } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { daysBetween } from '@/seasonal/format';
import { dayLabel } from './dayLabel';

/** "Tomorrow", "Friday" or "Mon 3 Feb", for the title of the choice `pushAlong`. `day` is missing until it is known. */
export function pushDayWord(day: string | null | undefined, today: string): string {
  if (!day) return t('phaseM1.nextWorkingDay');
  const daysAhead = daysBetween(today, day);
  if (daysAhead === 1) return t('phaseM1.tomorrow');
  if (!(daysAhead >= 2 && daysAhead <= 6)) return dayLabel(day);
  return capitalized(nameOfWeekday(isoDayWeekday(day), 'long'));
}
