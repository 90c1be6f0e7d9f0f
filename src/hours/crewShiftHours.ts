import { Temporal } from 'temporal-polyfill';

interface Shift {
  user_id: string;
  clock_in: string | null;
  /** Null while the shift runs. */
  clock_out: string | null;
}

/** Hours by user id. */
export type ShiftHours = ReadonlyMap<string, number>;

export const HOUR_MS = 3_600_000;

/** How long each member was clocked on. An open shift counts only on the day of `now`. */
export function crewShiftHours(
  entries: readonly Shift[],
  day: string,
  now = Temporal.Now.zonedDateTimeISO(),
): ShiftHours {
  const openEnd = now.toPlainDate().toString() === day ? now.epochMilliseconds : NaN;
  const totals = new Map<string, number>();
  for (const { user_id, clock_in, clock_out } of entries) {
    const hours = ((clock_out ? Date.parse(clock_out) : openEnd) - Date.parse(clock_in ?? '')) / HOUR_MS;
    if (hours >= 0) totals.set(user_id, (totals.get(user_id) ?? 0) + hours);
  }
  return totals;
}
