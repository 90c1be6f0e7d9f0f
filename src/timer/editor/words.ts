import { shortDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { businessDayOf } from '../visits';
import type { Times } from './typedTimes';

/** "7:05 am" by the clocks of a zone */
export const timeIn = (timeZone: string, moment: string): string =>
  new Date(moment).toLocaleTimeString(getDateLocale(), { hour: 'numeric', minute: '2-digit', timeZone });

/** "7:05 am – 7:40 am" by the clocks of a zone */
const rangeOf = ({ start, finish }: Times, zone: string): string =>
  `${start ? timeIn(zone, start) : ''} – ${finish ? timeIn(zone, finish) : t('autoTime.onSite')}`;

/** "Thu 10 Apr · 7:05 am – 7:40 am" */
export function dayAndRange(times: Times, zone: string): string {
  const day = businessDayOf(times.start, zone);
  return `${day ? shortDay(day) : ''} · ${rangeOf(times, zone)}`;
}
