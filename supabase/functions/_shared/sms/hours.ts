import { Temporal } from 'temporal-polyfill';
import { mileageTz } from '../zone.ts';

const [FIRST_HOUR, END_HOUR] = [8, 21];

interface Place {
  tzid: string | null;
  country: string;
}

const timeThere = ({ tzid, country }: Place, at: Date) =>
  Temporal.Instant.fromEpochMilliseconds(at.getTime()).toZonedDateTimeISO(mileageTz(tzid, country)!);

/**
 * When a text that is wanted `at` that time has to wait until, or null when it needn't. US rules allow texts from
 * 8 am to 9 pm at the receiver's place, which we take to be the business's.
 */
export function heldUntil(business: Place, at: Date): Date | null {
  if (business.country !== 'US') return null;
  const time = timeThere(business, at);
  if (time.hour >= FIRST_HOUR && time.hour < END_HOUR) return null;
  const day = time.add({ days: time.hour < FIRST_HOUR ? 0 : 1 });
  return new Date(day.withPlainTime({ hour: FIRST_HOUR }).epochMilliseconds);
}

/** The hours of the evening before, as in `queue_visit_reminders`. */
export function isReminderTime(business: Place, at: Date): boolean {
  const { hour } = timeThere(business, at);
  return hour >= 17 && hour < 20;
}
