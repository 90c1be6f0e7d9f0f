const MINUTE_MS = 60_000;

/** How long after its start a job of so many minutes should have ended, as nobody may have stopped its timer. */
export function timerCheckAfterMs(durationMinutes: unknown): number {
  const minutes = Number(durationMinutes) > 0 ? Number(durationMinutes) : 30;
  return Math.max(2 * minutes, minutes + 90) * MINUTE_MS;
}
