import { jobMinutes } from '../../../supabase/functions/_shared/jobMinutes';
import { LONGEST_VISIT_MS } from '../../../supabase/functions/_shared/hours/spans';

export const MINUTE_MS = 60_000;

/** What makes arrivals and departures a visit. */
export const AUTOTIMER_RULES = {
  /** A shorter stay is no visit: the worker drove past, or looked for the house. */
  minDwellMs: 3 * MINUTE_MS,
  /** A worker who comes back within this time never left. */
  rejoinWindowMs: 4 * MINUTE_MS,
  /** The system may report one arrival or departure twice. */
  duplicateWindowMs: MINUTE_MS,
  geofenceRadiusM: 150,
  /** The longest stay whose missed end may be concluded from the arrival at another job. */
  maxInferredVisitMs: 4 * 60 * MINUTE_MS,
  maxRealVisitMs: LONGEST_VISIT_MS,
} as const;

/** Phones' clocks differ: up to this far ahead, a time doesn't count as in the future. */
export const CLOCK_LEAD_MS = 5 * MINUTE_MS;

/** In milliseconds; NaN for a stamp that is missing or can't be read. */
export const instantOf = (stamp?: string | null): number => Date.parse(stamp ?? '');

export const sameInstant = (a?: string | null, b?: string | null): boolean => instantOf(a) === instantOf(b);

/** How long after its start a running timer is in doubt, in milliseconds: perhaps it should have been stopped. */
export function timerCheckAfterMs(durationMinutes: unknown): number {
  const minutes = jobMinutes(durationMinutes);
  return Math.max(2 * minutes, minutes + 90) * MINUTE_MS;
}

/** A visit as the phone makes it out from its worker's arrivals and departures. */
export interface VisitLog {
  jobId: string;
  workerId: string;
  arrivedAt: string;
  /** Null while the worker is on site, and when the end was missed. */
  departedAt: string | null;
  source: 'auto';
  /** Nobody knows when the worker came, only that they were there by then. */
  inferredArrival?: true;
  /** The departure is a guess: it was concluded from the arrival at another job, or from the booked time. */
  inferredExit?: true;
  /** Set if nobody knows when the worker left, only that it was by this time. They may have gone home. */
  leftBy?: string;
  /** It began while the worker was still at another job, so it may just be a neighbour's fence. */
  overlap?: true;
  /** The phone's position has shown that the worker left. */
  provenExit?: true;
  /** Nobody saw the worker arrive: the fence was set around them, and they may live there. */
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
