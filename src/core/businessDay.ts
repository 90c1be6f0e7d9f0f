import { Temporal } from 'temporal-polyfill';
import { monthOf } from '../../supabase/functions/_shared/businessDay';
import { parseIsoDay } from '../../supabase/functions/_shared/contracts/days';
import { isUnsetTzid } from '../../supabase/functions/_shared/unsetZone';
import { isKnownZone } from '../../supabase/functions/_shared/zone';
import { getCachedTzid } from './identity';

// Days are texts such as "2025-04-10", times of day such as "07:30". The business has its own zone, which
// need not be the phone's.

export { isKnownZone, monthOf };

export const zoneOrNone = (zone?: string | null) => (isUnsetTzid(zone) ? undefined : zone!);

const deviceZone = (): string | undefined => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** The given zone, else the business's, else the phone's. */
export const resolveBusinessTz = (zone?: string | null): string =>
  zoneOrNone(zone) ?? getCachedTzid() ?? (deviceZone() || 'Etc/UTC');

export function getBusinessToday(): string {
  const zone = getCachedTzid();
  return zone ? getIsoDateInTz(zone, new Date()) : toDateKey();
}

const QUARTER_MS = 15 * 60_000;
const MOST_KNOWN = 50_000;
/**
 * A cache of the day at a given time, as an export of a whole year asks for thousands of days. One entry serves a whole
 * quarter of an hour: in all time zones, a day begins at a full quarter.
 */
const knownDays = new Map<string, string>();

/** The day at a moment in a zone; the phone's today if either can't be read. */
export function getIsoDateInTz(zone: string, at: Date | string): string {
  const moment = new Date(at);
  const key = `${zone} ${Math.floor(moment.getTime() / QUARTER_MS)}`;
  const known = knownDays.get(key);
  if (known) return known;
  try {
    const day = zonedTime(zone, moment).toPlainDate().toString();
    if (knownDays.size >= MOST_KNOWN) knownDays.clear();
    knownDays.set(key, day);
    return day;
  } catch {
    return toDateKey();
  }
}

const zonedTime = (zone: string, at: Date) =>
  Temporal.Instant.fromEpochMilliseconds(at.getTime()).toZonedDateTimeISO(zone);

export interface BusinessDayRange {
  todayDateStr: string;
  startUtc: string;
  /** The next day's start: 23 or 25 hours later where the clock changes. */
  endUtc: string;
}

export function getBusinessDayRange(zone?: string | null, at = new Date()): BusinessDayRange {
  const wanted = zoneOrNone(zone) ?? (deviceZone() || 'UTC');
  let time;
  try {
    time = zonedTime(wanted, at);
  } catch {
    console.warn(`Unknown time zone ${wanted}: the day is taken in UTC`);
    time = zonedTime('UTC', at);
  }
  const day = time.toPlainDate();
  const startOf = (date: Temporal.PlainDate) =>
    new Date(date.toZonedDateTime(time.timeZoneId).epochMilliseconds).toISOString();
  return { todayDateStr: day.toString(), startUtc: startOf(day), endUtc: startOf(day.add({ days: 1 })) };
}

/** The day of a moment in the phone's time zone. */
export function toDateKey(date = new Date()): string {
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()];
  return [String(year).padStart(4, '0'), ...[month, day].map(twoDigits)].join('-');
}

/** The day that is `days` later, in the phone's time zone. */
export function toDateKeyOffset(date: Date, days: number): string {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return toDateKey(moved);
}

export function getBusinessDateOffset(day: string, days: number): string {
  const noonOnPhone = `${day}T12:00:00`;
  if (!isIsoDay(day)) return toDateKeyOffset(new Date(noonOnPhone), days);
  return Temporal.PlainDate.from(day).add({ days }).toString();
}

export const daysFrom = (first: string, count: number): string[] =>
  Array.from({ length: count }, (_, days) => getBusinessDateOffset(first, days));

/** Also checks that the day exists. */
export const isIsoDay = (value: unknown): value is string => parseIsoDay(value) !== null;

/** 0 is Sunday. */
export const isoDayWeekday = (day: string): number => Temporal.PlainDate.from(day).dayOfWeek % 7;

export const mondayOf = (day: string): string => getBusinessDateOffset(day, -((isoDayWeekday(day) + 6) % 7));

export const isValidTimeHHMM = (value: unknown): value is string =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value);

/** Reads a time of day as people type it, such as "730", "7.30" and "7pm". */
export function normalizeClockInput(value?: string | number | null): string | null {
  const typed = String(value ?? '')
    .toLowerCase()
    .replace(/\s/g, '');
  const [, digits, minutes = '00', half] = /^(\d{1,2})(?:[:.]?(\d{2}))?(?:([ap])m?)?$/.exec(typed) ?? [];
  if (!digits) return null;
  let hours = Number(digits);
  if (half) {
    if (hours < 1 || hours > 12) return null;
    hours = (hours % 12) + (half === 'p' ? 12 : 0);
  }
  const time = `${twoDigits(hours)}:${minutes}`;
  return isValidTimeHHMM(time) ? time : null;
}

const twoDigits = (value: number) => String(value).padStart(2, '0');
