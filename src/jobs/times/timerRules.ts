import { minutesOrUsual } from '../../../supabase/functions/_shared/minutesOrUsual';
import { LONGEST_VISIT_MS } from '../../../supabase/functions/_shared/hours/spans';

export const MINUTE_MS = 60_000;

/** What makes arrivals and departures a visit. */
export const AUTOTIMER_RULES = {
  /** A shorter stay is no visit: the worker drove past, or looked for the house. */
  minDwellMs: 3 * MINUTE_MS,
  /** A worker who is back within this time counts as still there. */
  rejoinWindowMs: 4 * MINUTE_MS,
  /** The system may report one arrival or departure twice. */
  duplicateWindowMs: MINUTE_MS,
  geofenceRadiusM: 150,
  /**
   * If the phone missed the end of a stay of up to this length, the arrival at the next job counts as its end. The end
   * of a longer stay is usually guessed from the booked time.
   */
  maxInferredVisitMs: 4 * 60 * MINUTE_MS,
  maxRealVisitMs: LONGEST_VISIT_MS,
} as const;

/** How far a time may be ahead of this phone's clock, as the clocks of phones differ. */
export const CLOCK_LEAD_MS = 5 * MINUTE_MS;

/** In milliseconds; NaN for a stamp that is missing or can't be read. */
export const instantOf = (stamp?: string | null): number => Date.parse(stamp ?? '');

export const sameInstant = (a?: string | null, b?: string | null): boolean => instantOf(a) === instantOf(b);

/** After how many milliseconds a running timer is in doubt: perhaps it should have been stopped. */
export function timerCheckAfterMs(durationMinutes: unknown): number {
  const minutes = minutesOrUsual(durationMinutes);
  return Math.max(2 * minutes, minutes + 90) * MINUTE_MS;
}

/** A visit that the phone has worked out from arrivals and departures. */
export interface VisitLog {
  jobId: string;
  workerId: string;
  arrivedAt: string;
  /** Null while no departure is known. */
  departedAt: string | null;
  source: 'auto';
  /** The worker was there at `arrivedAt`, but may have come earlier. */
  inferredArrival?: true;
  /** The departure is a guess: it was concluded from the arrival at another job, or from the booked time. */
  inferredExit?: true;
  /** The time by which the worker was gone. Only set if the departure was guessed from the booked time. */
  leftBy?: string;
  /** The visit began while the worker was still at another job, so perhaps only the two geofences overlap. */
  overlap?: true;
  /** It is certain that the visit is over. */
  provenExit?: true;
  /** The geofence was set while the worker was already inside. They may live there. */
  wasThere?: boolean;
}

/** Whether a visit counts yet: only then is it saved and shown. */
export function isConfirmedVisit(
  { arrivedAt, departedAt, overlap }: Pick<VisitLog, 'arrivedAt' | 'departedAt' | 'overlap'>,
  now = Date.now(),
): boolean {
  const end = instantOf(departedAt);
  const length = (Number.isNaN(end) ? now : end) - instantOf(arrivedAt);
  return !overlap && length >= AUTOTIMER_RULES.minDwellMs;
}
