import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { getDeviceTimezone } from '@/i18n/locale';

const END_OF_WORK = 'T17:00';

/**
 * When a visit was done that is only marked so on a later day: at the end of its own working day. `tzid` is the
 * business's zone; the phone's counts without one.
 */
export function completedAtFor(job: { scheduled_date?: string | null }, tzid?: string | null): string {
  const day = job.scheduled_date;
  if (!isIsoDay(day)) return new Date().toISOString();
  return Temporal.PlainDateTime.from(day + END_OF_WORK)
    .toZonedDateTime(tzid || getDeviceTimezone())
    .toString({ fractionalSecondDigits: 3, timeZoneName: 'never' });
}
