import { Temporal } from 'temporal-polyfill';
import { businessDayOf } from './businessDay.ts';
import { mileageTz } from './zone.ts';

// When messages are sent to clients. The business's clock counts, even where the law means the client's.

type Business = Parameters<typeof businessDayOf>[0];

const HOUR_MS = 3_600_000;
const MORNING = { hour: 8 };
const NIGHT_HOUR = 21;

/**
 * Whether it is too late or too early for automatic messages. `private.is_day_at` has the same rule for the server's
 * jobs.
 */
export const isNight = ({ hour }: Temporal.ZonedDateTime): boolean =>
  hour < MORNING.hour || hour >= NIGHT_HOUR;

export const nextMorning = (now: Temporal.ZonedDateTime): Temporal.ZonedDateTime =>
  now.add({ days: now.hour < MORNING.hour ? 0 : 1 }).withPlainTime(MORNING);

const timeAt = ({ tzid, country }: Business, at: Date) =>
  Temporal.Instant.fromEpochMilliseconds(at.getTime()).toZonedDateTimeISO(mileageTz(tzid, country) ?? 'UTC');

/**
 * Until when a text message for `at` has to wait, or null. American law forbids texts at night, even if somebody sends
 * them by hand or picks the hour.
 */
export function heldUntil(business: Business, at: Date): Date | null {
  const time = timeAt(business, at);
  return business.country === 'US' && isNight(time) ? new Date(nextMorning(time).epochMilliseconds) : null;
}

/** Whether it is time to remind clients of tomorrow's visits, as in `queue_visit_reminders`. */
export function isReminderTime(business: Business, at: Date): boolean {
  const { hour } = timeAt(business, at);
  return hour >= 17 && hour < 20;
}

/** 30 days, and two hours more for a phone's fast clock and for the end of daylight saving time. */
const LATEST_MS = (30 * 24 + 2) * HOUR_MS;

export function isGoodSendTime(at: Date, business: Business, visitDay?: string | null): boolean {
  const aheadMs = at.getTime() - Date.now();
  return aheadMs > 0 && aheadMs <= LATEST_MS && !(visitDay && businessDayOf(business, at) > visitDay);
}

export interface VisitStart {
  day: string;
  /** Agreed or estimated, such as "14:30". Without one the visit can begin until its day is over. */
  time?: string | null;
}

/** Whether the visit should have begun before `at`. */
export function isStartOver(business: Business, { day, time }: VisitStart, at = new Date()): boolean {
  const clock = /^\d?\d:\d\d/.test(time ?? '') ? time!.padStart('HH:MM'.length, '0') : '24:00';
  return `${day}T${clock}` < timeAt(business, at).toPlainDateTime().toString({ smallestUnit: 'minute' });
}

const SOON_MS = 15 * 60_000;

/** Until when a message that is sent now is useful: until its visit or the night begins, but at least 15 minutes. */
export function usefulUntil(business: Business, visit?: VisitStart): Date {
  const now = timeAt(business, new Date());
  const isToday = visit?.day === now.toPlainDate().toString();
  const [start] = (isToday && /^\d?\d:\d\d/.exec(visit.time ?? '')) || [`${NIGHT_HOUR}:00`];
  const end = now.withPlainTime(start.padStart('HH:MM'.length, '0'));
  return new Date(Math.max(end.epochMilliseconds, Date.now() + SOON_MS));
}

/**
 * Whether a message has waited for so long that the day's plan may have changed. It then names no estimated arrival time.
 */
export const hasWaitedLong = (since: string, until = Date.now()): boolean =>
  until - Date.parse(since) > HOUR_MS;

export const isArrivalOverToday = (business: Business, day: string, time: string): boolean =>
  businessDayOf(business) === day && isStartOver(business, { day, time });

/**
 * Whether the visit was due to begin while its notice was held back, which makes the notice useless. Up to an hour's
 * delay doesn't count, as the crew may be late too.
 */
export const isToldTooLate = (business: Business, visit: VisitStart, since: Date, at = new Date()): boolean =>
  at.getTime() - since.getTime() > HOUR_MS &&
  isStartOver(business, visit, at) &&
  !isStartOver(business, visit, since);
