import { Temporal } from 'temporal-polyfill';
import { isUnsetTzid } from '../../supabase/functions/_shared/unsetZone';

// Times as numbers are minutes after midnight: 450 is 07:30.

export const DEFAULT_DAY_START = '07:30';

const TIME_OF_DAY = /^(\d{1,2}):(\d{2})(?::(\d{2})(?:\.\d+)?)?$/;

/** A locked start time such as "7:05" or "07:05:00"; null for anything else. */
export function parseFixedTime(text: unknown): number | null {
  const [, hours, minutes, seconds = 0] = (typeof text === 'string' && TIME_OF_DAY.exec(text)) || [];
  if (!hours || Number(hours) > 23 || Number(minutes) > 59 || Number(seconds) > 59) return null;
  return Number(hours) * 60 + Number(minutes);
}

/** The time at which a run begins. What can't be read counts as 07:30. */
export function timeStrToMinutes(text?: string | null): number {
  const [hours = '', minutes] = (text ?? '').split(':');
  if (minutes === undefined) return 450;
  const within = (value: number, most: number, otherwise: number) =>
    Number.isNaN(value) ? otherwise : Math.min(Math.max(value, 0), most);
  return within(parseInt(hours, 10), 23, 7) * 60 + within(parseInt(minutes, 10), 59, 30);
}

/** "07:30". A time outside the day is shown as its first or last minute. */
export function minutesToTimeStr(minutes?: number | null): string {
  if (!Number.isFinite(minutes)) return '--:--';
  const shown = Math.min(Math.max(Math.round(minutes!), 0), 24 * 60 - 1);
  return [Math.floor(shown / 60), shown % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** The time now, or at `at`, in the business's zone; in the phone's if the business has none. */
export function nowIn(tzid?: string | null, at?: Date): Temporal.ZonedDateTime {
  const instant = at ? Temporal.Instant.fromEpochMilliseconds(at.getTime()) : Temporal.Now.instant();
  try {
    if (!isUnsetTzid(tzid)) return instant.toZonedDateTimeISO(tzid!);
  } catch {
    // The phone's zone is taken, as that of the business is unknown here.
  }
  return instant.toZonedDateTimeISO(Temporal.Now.timeZoneId());
}
