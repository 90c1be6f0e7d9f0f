export const MINUTE_MS = 60_000;

/** No real visit lasts longer: its end was missed. */
export const LONGEST_VISIT_MS = 12 * 60 * MINUTE_MS;

/** Phones' clocks differ: so far ahead, a time isn't in the future yet. */
export const CLOCK_LEAD_MS = 5 * MINUTE_MS;

/** In milliseconds; NaN for a stamp that is missing or can't be read. */
export const instantOf = (stamp?: string | null): number => Date.parse(stamp ?? '');

export const sameInstant = (a?: string | null, b?: string | null): boolean => instantOf(a) === instantOf(b);

/** How long after its start a job of so many minutes should have ended, as nobody may have stopped its timer. */
export function timerCheckAfterMs(durationMinutes: unknown): number {
  const minutes = Number(durationMinutes) > 0 ? Number(durationMinutes) : 30;
  return Math.max(2 * minutes, minutes + 90) * MINUTE_MS;
}
