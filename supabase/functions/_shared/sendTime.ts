import { businessDayOf } from './businessDay.ts';
import { mileageTz } from './zone.ts';

/** A phone's clock may be a little fast, and 30 days of the calendar may hold a change of the clocks. */
const LATEST_MS = (30 * 24 + 2) * 3_600_000;

/** Whether a message can wait until `at`: that is ahead, at most 30 days, and no later than the visit's day. */
export function isGoodSendTime(
  at: Date,
  business: Parameters<typeof businessDayOf>[0],
  visitDay?: string | null,
): boolean {
  const aheadMs = at.getTime() - Date.now();
  return aheadMs > 0 && aheadMs <= LATEST_MS && !(visitDay && businessDayOf(business, at) > visitDay);
}

/** Whether an estimated arrival, such as "14:30", is over. A notice that goes on the visit's day can come after it. */
export function isArrivalOver(
  business: Parameters<typeof businessDayOf>[0],
  visitDay: string,
  time: string,
  at = new Date(),
): boolean {
  if (businessDayOf(business, at) !== visitDay) return false;
  const timeZone = mileageTz(business.tzid, business.country) ?? 'UTC';
  return time < at.toLocaleTimeString('en-GB', { timeZone, timeStyle: 'short' });
}
