import { Temporal } from 'temporal-polyfill';
import { AUTOTIMER_RULES, MINUTE_MS } from '@/jobs/times/timerRules';

// The recorder's limits, and its rules for what the phone reports. All instants are in milliseconds.

export const RECORDER_RULES = {
  /** How often Android reports the place while driving */
  androidTimeIntervalMs: 5000,
  /** A fix that is less accurate isn't recorded. */
  maxAccuracyM: 50,
  /** A phone that lies still reports places some metres apart. */
  jitterM: 20,
  /** In metres per second. Nobody drives faster: the fix is wrong. */
  maxSpeedMps: 70,
  /** After this time without a movement, the phone counts as standing still. */
  stillStopMs: 5 * MINUTE_MS,
  /** A recorded distance is too short below this share of the road's distance, and too long above `overRatio`. */
  underRatio: 0.9,
  overRatio: 1.2,
} as const;

export const STOP_RULES = {
  /** The shortest pause that is kept as a stop */
  minStopMs: 10 * MINUTE_MS,
  maxPerTrip: 20,
  /** The fence around a phone that stands still. Leaving the fence resumes the drive. */
  radiusM: 150,
} as const;

/** The same values as for the job timer, so that the recorder and the timer agree on what counts as a stay. */
export const DRIVE_BY_RULES = {
  minDwellMs: AUTOTIMER_RULES.minDwellMs,
  rejoinWindowMs: AUTOTIMER_RULES.rejoinWindowMs,
} as const;

const EVENT_RULES = {
  /** Within this time, a second "resume" event is a repeat. */
  dedupeMs: 30_000,
  /** An event may be this much older than the event reported before it. */
  orderToleranceMs: 5000,
  keep: 20,
} as const;

/** If a drive is open for longer, its end was missed. */
export const MAX_OPEN_MS = 4 * 60 * MINUTE_MS;

export const stoppedForStillness = (movedAt: number, now: number): boolean =>
  now - movedAt >= RECORDER_RULES.stillStopMs;

/** Whether a recorded distance is too short or too long for its road. Both in the same unit */
export function recordedFlag(
  recorded: number | null | undefined,
  lookedUp: number | null | undefined,
): 'under' | 'over' | null {
  if (recorded == null || !lookedUp || lookedUp < 0) return null;
  const ratio = recorded / lookedUp;
  if (ratio < RECORDER_RULES.underRatio) return 'under';
  return ratio > RECORDER_RULES.overRatio ? 'over' : null;
}

export type CrossingType = 'enter' | 'exit';

/** "start" is where the owner's runs begin and end. */
export interface RecorderFence {
  kind: 'start' | 'job';
  /** "start", or the job's id */
  ref: string;
}

export const fenceKey = (kind: RecorderFence['kind'], ref: string): string =>
  kind === 'start' ? 'start' : `job:${ref}`;

/** The `fromRef` or `toRef` of a drive that begins or ends with this crossing */
export function fencePlace({ kind, ref, type }: RecorderFence & { type: CrossingType }): string {
  if (kind === 'job') return ref;
  return type === 'exit' ? 'start' : 'end';
}

export type Side = 'inside' | 'outside';

export const sideAfter = (type: CrossingType): Side => (type === 'enter' ? 'inside' : 'outside');

const MOST_JOB_SIDES = 300;

/** Notes on which side of a fence the phone is. Of the jobs' fences, keeps only those that were crossed last. */
export function rememberSide(
  sides: Readonly<Record<string, Side>>,
  fence: string,
  side: Side,
): Record<string, Side> {
  const { [fence]: _before, ...others } = sides;
  const next = Object.entries({ ...others, [fence]: side });
  const jobs = next.filter(([key]) => key !== 'start');
  const forgotten = new Set(jobs.slice(0, -MOST_JOB_SIDES));
  return Object.fromEntries(next.filter((entry) => !forgotten.has(entry)));
}

export interface HandledEvent {
  /** The fence's key, or "resume" for a phone that has left the place where it stood still */
  fence: string;
  type: CrossingType;
  at: number;
}

export const rememberEvent = (handled: readonly HandledEvent[], event: HandledEvent): HandledEvent[] =>
  [...handled, event].slice(-EVENT_RULES.keep);

/** `act` is false for an event that only tells on which side of the fence the phone is. */
export type Admission = { ok: false; why: 'stale' | 'duplicate' } | { ok: true; atMs: number; act: boolean };

/**
 * Whether to accept an event, and when it happened. `sides` tells on which side of each fence the phone is. "resume"
 * events come without `sides`.
 */
export function admitEvent(
  handled: readonly HandledEvent[],
  { fence, type, atMs }: { fence: string; type: CrossingType; atMs: number },
  sides?: Readonly<Record<string, Side>>,
): Admission {
  if (!Number.isFinite(atMs)) return { ok: false, why: 'stale' };
  const isRepeat = sides
    ? sides[fence] === sideAfter(type)
    : isRepeated(
        handled.filter((event) => event.fence === fence),
        type,
        atMs,
      );
  if (isRepeat) return { ok: false, why: 'duplicate' };

  const newest = Math.max(...handled.map(({ at }) => at));
  if (newest - atMs > EVENT_RULES.orderToleranceMs) return { ok: false, why: 'stale' };
  // The first report of a new fence only tells on which side the phone is.
  return { ok: true, atMs: Math.max(atMs, newest), act: !sides || fence in sides };
}

function isRepeated(sameFence: readonly HandledEvent[], type: CrossingType, atMs: number): boolean {
  const newest = [...sameFence].sort((a, b) => a.at - b.at).at(-1);
  return newest?.type === type && Math.abs(atMs - newest.at) <= EVENT_RULES.dedupeMs;
}

/** The day of an instant, or null if it is before `arm.date`. `rolled`: whether it is later. */
export function armedDayFor(
  arm: { date: string; tz: string },
  instant: number,
): { date: string; rolled: boolean } | null {
  try {
    const time = Temporal.Instant.fromEpochMilliseconds(instant).toZonedDateTimeISO(arm.tz);
    const date = time.toPlainDate().toString();
    return date < arm.date ? null : { date, rolled: date > arm.date };
  } catch {
    return null; // no instant, or a zone that this phone doesn't know
  }
}
