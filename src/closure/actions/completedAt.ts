import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { getDeviceTimezone } from '@/i18n/locale';
import { timerStopOf } from '@/jobs/completedAt';

const END_OF_WORK = 'T17:00';

/**
 * When a visit was done that is only marked so on a later day: when its timer was stopped, as the crew's pay can go by
 * that, else at the end of its own working day. `tzid` is the business's zone; the phone's counts without one.
 */
export function completedAtFor(
  job: { scheduled_date?: string | null; completed_at?: string | null },
  tzid?: string | null,
): string {
  const stop = timerStopOf(job);
  if (stop) return stop;
  const day = job.scheduled_date;
  if (!isIsoDay(day)) return new Date().toISOString();
  return Temporal.PlainDateTime.from(day + END_OF_WORK)
    .toZonedDateTime(tzid || getDeviceTimezone())
    .toString({ fractionalSecondDigits: 3, timeZoneName: 'never' });
}
