import { Temporal } from 'temporal-polyfill';
import { isIsoDay, isValidTimeHHMM } from '@/core/businessDay';
import { instantOf } from '@/jobs/times/timerRules';

export type ShiftInstantResult = { ok: true; iso: string } | { ok: false; reason: 'invalid' | 'gap' };

/**
 * The instant of a time of day in the business's zone. When the clocks go back, a time comes twice: the first one
 * counts. When they go forward, some times don't exist ("gap").
 */
export function resolveShiftInstant(
  day: string,
  hhmm: string,
  zone: string,
  addDays = 0,
): ShiftInstantResult {
  if (!isIsoDay(day) || !isValidTimeHHMM(hhmm)) return { ok: false, reason: 'invalid' };
  const wanted = Temporal.PlainDateTime.from(`${day}T${hhmm}`).add({ days: addDays });
  let found;
  try {
    found = wanted.toZonedDateTime(zone, { disambiguation: 'earlier' });
  } catch {
    return { ok: false, reason: 'invalid' };
  }
  if (!found.toPlainDateTime().equals(wanted)) return { ok: false, reason: 'gap' };
  return { ok: true, iso: new Date(found.epochMilliseconds).toISOString() };
}

/** An instant's time of day in the zone, and whether it is on a day after `day`. */
export function splitShiftInstant(
  instant: string | null | undefined,
  day: string,
  zone: string,
): { hhmm: string; nextDay: boolean } {
  try {
    const at = Temporal.Instant.fromEpochMilliseconds(instantOf(instant)).toZonedDateTimeISO(zone);
    const hhmm = at.toPlainTime().toString({ smallestUnit: 'minute' });
    return { hhmm, nextDay: at.toPlainDate().toString() > day };
  } catch {
    return { hhmm: '', nextDay: false };
  }
}
