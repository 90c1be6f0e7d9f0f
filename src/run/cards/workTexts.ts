import { isIsoDay } from '@/core/businessDay';
import { getCachedTzid } from '@/core/identity';
import { getDateLocale } from '@/i18n/locale';
import { clockTime, dateAndTime } from '@/i18n/dates';

/**
 * "4 Mar 2025" for a day or a moment, in the business's zone. If that is unknown, in `otherZone` or the phone's zone.
 */
export const dateText = (when?: string | null, otherZone?: string): string =>
  inKnownZone(() => {
    // A day is the same day in every zone.
    const timeZone = isIsoDay(when) ? 'UTC' : getCachedTzid() || otherZone;
    return new Intl.DateTimeFormat(getDateLocale(), { dateStyle: 'medium', timeZone }).format(
      new Date(when ?? ''),
    );
  });

/** "4/3/25, 9:05 am" */
export const dateAndTimeText = (moment?: string | null): string =>
  inKnownZone(() => dateAndTime(moment ?? '', getCachedTzid() || 'UTC'));

interface Timed {
  fixed_start_time?: string | null;
  calculated_window?: string | null;
}

/**
 * The locked time, or the start of the window: "~ 08:15" of "~ 08:15 - 09:00". Null for "--:--", a start outside the
 * day.
 */
export function startText({ fixed_start_time, calculated_window }: Timed): string | null {
  if (fixed_start_time) return clockTime(fixed_start_time);
  const [start = ''] = calculated_window?.split('-') ?? [];
  return /\d/.test(start) ? start.trim() : null;
}

function inKnownZone(write: () => string): string {
  try {
    return write();
  } catch {
    return ''; // no date, or no zone that this phone knows
  }
}
