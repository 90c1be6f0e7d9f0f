import { Temporal } from 'temporal-polyfill';
import { getBusinessToday, getIsoDateInTz, isIsoDay, resolveBusinessTz, toDateKey } from '@/core/businessDay';

interface Timed {
  scheduled_date?: string | null;
  started_at?: string | null;
  completed_at?: string | null;
}

const END_OF_WORK = '17:00:00';

/** When the job's timer was stopped, unless that was on an earlier day, before the job moved to its present one. */
export function timerStopOf({ scheduled_date: day, completed_at }: Timed): string | null {
  if (!completed_at || !day) return completed_at ?? null;
  const stopDay = getIsoDateInTz(resolveBusinessTz(), completed_at);
  // Who works ahead stops the timer before the job's day too, but today.
  return stopDay < day && stopDay < getBusinessToday() ? null : completed_at;
}

/**
 * A job of an earlier day is being caught up on: it was done by the end of that working day, unless it began later.
 * Days are those of `zone`, else the phone's.
 */
export function smartCompletedAt(job: Timed = {}, zone?: string): string {
  const { scheduled_date: day, started_at } = job;
  const stop = timerStopOf(job);
  if (stop) return stop;
  const now = new Date();
  const today = zone ? getIsoDateInTz(zone, now) : toDateKey(now);
  if (!isIsoDay(day) || day >= today) return now.toISOString();
  const end = `${day}T${END_OF_WORK}`;
  const endOfDay = zone
    ? Temporal.PlainDateTime.from(end).toZonedDateTime(zone).epochMilliseconds
    : Date.parse(end);
  return (endOfDay >= (started_at ? Date.parse(started_at) : 0) ? new Date(endOfDay) : now).toISOString();
}
