import { Temporal } from 'temporal-polyfill';
import { isIsoDay, isKnownZone } from '@/core/businessDay';

export interface TimeOfDay {
  hour: number;
  minute: number;
}

/** Reads a drive's time as people type it. "2" means 2pm, as nobody drives to work at night. "02" means 2am. */
export function parseTimeOfDay(text: string): TimeOfDay | null {
  const [, hours, minutes = '0', half] =
    /^(\d{1,2})(?:[:.]?(\d{2}))?\s*(?:([ap])m?)?$/.exec(text.trim().toLowerCase()) ?? [];
  if (!hours) return null;
  let hour = Number(hours);
  const minute = Number(minutes);
  if (half) {
    if (hour < 1 || hour > 12) return null;
    hour = (hour % 12) + (half === 'p' ? 12 : 0);
  } else if (/^[1-6]$/.test(hours)) hour += 12;
  return hour > 23 || minute > 59 ? null : { hour, minute };
}

/** The moment at which the zone's clocks show that time of the day. Null for an unknown day or zone. */
export function combineDateTime(day: string, time: TimeOfDay, zone: string): string | null {
  if (!isIsoDay(day) || !isKnownZone(zone)) return null;
  const local = Temporal.PlainDate.from(day).toZonedDateTime({ timeZone: zone, plainTime: time });
  return new Date(local.epochMilliseconds).toISOString();
}

/** Such as "9:05am", in the zone's time. Empty for an invalid instant or zone. */
export function formatTimeOfDay(instant: string | null | undefined, zone: string): string {
  const moment = Date.parse(instant ?? '');
  if (Number.isNaN(moment) || !isKnownZone(zone)) return '';
  return formatParsedTime(Temporal.Instant.fromEpochMilliseconds(moment).toZonedDateTimeISO(zone));
}

/** "2:00pm". It fills the field that `parseTimeOfDay` reads, so it is the same in every language. */
export const formatParsedTime = ({ hour, minute }: TimeOfDay): string =>
  `${hour % 12 || 12}:${String(minute).padStart(2, '0')}${hour < 12 ? 'am' : 'pm'}`;
