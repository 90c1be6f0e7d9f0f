import { shortDay, timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { businessDayOf } from '@/jobs/times/recordedVisits';
import type { Times } from './typedTimes';

/** "7:05 am – 7:40 am", in the given time zone */
const rangeOf = ({ start, finish }: Times, zone: string): string =>
  `${start ? timeOfDay(start, zone) : ''} – ${finish ? timeOfDay(finish, zone) : t('autoTime.onSite')}`;

/** "Thu 10 Apr · 7:05 am – 7:40 am" */
export function dayAndRange(times: Times, zone: string): string {
  const day = businessDayOf(times.start, zone);
  return `${day ? shortDay(day) : ''} · ${rangeOf(times, zone)}`;
}
