import { isIsoDay } from '@/core/businessDay';
import { getCachedTzid } from '@/core/identity';
import { getDateLocale } from '@/i18n/locale';
import { formatAppointmentTime } from '@/scheduling/appointmentTime';

const DATE = { day: 'numeric', month: 'short', year: 'numeric' } as const;
const DATE_AND_TIME = { ...DATE, month: 'numeric', hour: 'numeric', minute: '2-digit' } as const;

/** "4 Mar 2025" of a day or a moment. `otherZone` counts while the business's is unknown; else the phone's. */
export const dateText = (when?: string | null, otherZone?: string): string =>
  // A day is the same day in every zone.
  inWords(when, DATE, isIsoDay(when) ? 'UTC' : getCachedTzid() || otherZone);

/** "04/03/2025, 9:05 am" */
export const dateAndTimeText = (moment?: string | null): string =>
  inWords(moment, DATE_AND_TIME, getCachedTzid() || 'UTC');

interface Timed {
  fixed_start_time?: string | null;
  calculated_window?: string | null;
}

/** The time of a lock, or "~ 08:15" of the window "~ 08:15 - 09:00". A start outside the day, "--:--", is none. */
export function startText({ fixed_start_time, calculated_window }: Timed): string | null {
  if (fixed_start_time) return formatAppointmentTime(fixed_start_time);
  const [start = ''] = calculated_window?.split('-') ?? [];
  return /\d/.test(start) ? start.trim() : null;
}

function inWords(when: string | null | undefined, options: Intl.DateTimeFormatOptions, timeZone?: string) {
  try {
    return new Intl.DateTimeFormat(getDateLocale(), { ...options, timeZone }).format(new Date(when ?? ''));
  } catch {
    return ''; // no date, or no zone that this phone knows
  }
}
