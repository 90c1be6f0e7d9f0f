import type { MapPoint } from '@/scheduling/mapPoint';
import type { LocationFix } from './geo';
import {
  DRIVE_BY_RULES,
  fenceKey,
  fencePlace,
  MAX_OPEN_MS,
  STOP_RULES,
  type CrossingType,
  type RecorderFence,
} from './recorderRules';

// The drive that is being recorded. It begins where the phone leaves a fence and becomes a leg once the phone has
// stayed inside a fence again. If it ends in any other way, only its stops are kept.

export interface OpenTrip {
  /** The day on which it began. Its legs and stops belong to that day. */
  date: string;
  /** "start" or a job's id */
  fromRef: string;
  /** The key of the fence that the phone left */
  fromFence: string;
  startedAt: number;
  /** When the phone was last seen moving */
  movedAt: number;
  /** If true, the phone's place isn't recorded. */
  paused: boolean;
  /** Where the phone stands still, if known */
  pause?: (MapPoint & { since: number }) | null;
  points: LocationFix[];
  arrivals?: TripArrival[];
  stops?: TripStop[];
  /** How many stops were dropped because there were too many */
  stopsDropped?: number;
}

interface TripArrival {
  /** The fence's key */
  fence: string;
  /** "end" or a job's id */
  toRef: string;
  at: number;
  /** Null while the phone is inside */
  exitAt: number | null;
  exitRef: string | null;
}

export interface TripStop extends MapPoint {
  startedAt: number;
  endedAt: number;
}

/** A drive from one place to the next */
export interface ClosedLeg {
  date: string;
  fromRef: string;
  toRef: string;
  points: LocationFix[];
  startedAt: number;
  endedAt: number;
}

interface Settled {
  open: OpenTrip | null;
  closed: ClosedLeg[];
  /** A new drive has begun. It is dropped unless its recording starts. */
  opened: boolean;
}

export interface TripStep extends Settled {
  /** The stops of a drive that is over, to be stored now. Those of the open trip stay in it. */
  stops: TripStop[];
  stopsDropped: number;
  ignored?: 'orphan_exit';
  /** Set by `applyFixes`: whether recording must stop */
  stop?: boolean;
  /** Set by `applyResume`: whether recording must start again */
  resume?: boolean;
}

export interface FenceEvent extends RecorderFence {
  type: CrossingType;
  atMs: number;
  /** The business's day at that time */
  date: string;
}

const MOST_PASSES = 32;

const arrivalsOf = (trip: OpenTrip): TripArrival[] => trip.arrivals ?? [];

/**
 * Ends the trip at the first place where the phone has stayed. If the phone has left that place again, another trip
 * begins there. `atFence`: whether the phone has just crossed a fence. `isDriveBy`: whether to drop a short stay
 * immediately, without giving the phone some minutes to come back and continue the stay.
 */
function settleTrip(
  trip: OpenTrip | null,
  now: number,
  atFence: boolean,
  isDriveBy: (arrival: TripArrival) => boolean = () => false,
): Settled {
  const closed: ClosedLeg[] = [];
  let open = trip;
  let opened = false;
  for (let pass = 0; open && pass < MOST_PASSES; pass += 1) {
    const { date, fromRef, startedAt, points }: OpenTrip = open;
    const arrivals = arrivalsOf(open)
      .filter((arrival) => !isOver(arrival, now, isDriveBy))
      .sort((a, b) => a.at - b.at);
    const isYoung = now - startedAt <= MAX_OPEN_MS;
    const end = arrivals.find(({ at, exitAt }) =>
      exitAt === null ? isStay(at, now) && (atFence || isYoung) : isStay(at, exitAt),
    );
    if (!end) return { open: { ...open, arrivals }, closed, opened };
    if (end.at - startedAt > MAX_OPEN_MS) return { open: null, closed, opened: false };

    const upToArrival = points.filter(({ timestamp }) => timestamp <= end.at);
    closed.push({ date, fromRef, toRef: end.toRef, points: upToArrival, startedAt, endedAt: end.at });
    open = tripAfter(end, open, arrivals);
    opened = !!open;
  }
  return { open, closed, opened };
}

const isStay = (from: number, to: number): boolean => to - from >= DRIVE_BY_RULES.minDwellMs;

const isOver = (arrival: TripArrival, now: number, isDriveBy: (arrival: TripArrival) => boolean): boolean =>
  arrival.exitAt !== null &&
  !isStay(arrival.at, arrival.exitAt) &&
  (isDriveBy(arrival) || now - arrival.exitAt > DRIVE_BY_RULES.rejoinWindowMs);

function tripAfter(
  { fence, exitAt, exitRef }: TripArrival,
  { date, points }: OpenTrip,
  arrivals: readonly TripArrival[],
): OpenTrip | null {
  if (exitAt === null || exitRef === null) return null;
  return {
    ...newTrip(date, exitRef, fence, exitAt),
    points: points.filter(({ timestamp }) => timestamp > exitAt),
    arrivals: arrivals.filter(({ at }) => at > exitAt),
  };
}

const newTrip = (date: string, fromRef: string, fromFence: string, at: number): OpenTrip => ({
  date,
  fromRef,
  fromFence,
  startedAt: at,
  movedAt: at,
  paused: false,
  points: [],
  arrivals: [],
});

/** Ends the pause, which becomes a stop if it was long enough. Recording stays off. */
function endPause(trip: OpenTrip, endedAt: number): OpenTrip {
  const { pause, stops = [], stopsDropped = 0 } = trip;
  if (!pause) return trip;
  const ended = { ...trip, pause: null };
  if (!Number.isFinite(endedAt) || endedAt - pause.since < STOP_RULES.minStopMs) return ended;
  if (stops.length >= STOP_RULES.maxPerTrip) return { ...ended, stopsDropped: stopsDropped + 1 };
  const { lat, lng, since } = pause;
  return { ...ended, stops: [...stops, { lat, lng, startedAt: since, endedAt }] };
}

/**
 * Whether to ignore the report that the phone has left a fence. That is so if the open trip shows the phone standing
 * still or arrived at a place, but not inside this fence.
 */
function isOrphanExit(open: OpenTrip | null, event: FenceEvent): boolean {
  if (event.type !== 'exit' || open?.date !== event.date) return false;
  return !arrivalInside(open, event) && (arrivalsOf(open).length > 0 || open.paused);
}

const arrivalInside = (trip: OpenTrip, { kind, ref }: RecorderFence): TripArrival | undefined =>
  arrivalsOf(trip).find(({ fence, exitAt }) => fence === fenceKey(kind, ref) && exitAt === null);

/** The phone has crossed a fence. `canOpen`: whether a new trip may begin. */
export function applyFence(open: OpenTrip | null, event: FenceEvent, canOpen: boolean): TripStep {
  if (isOrphanExit(open, event)) {
    return { ...unchanged(open), ignored: 'orphan_exit' };
  }
  const isOfDay = open?.date === event.date;
  const before = open && isOfDay ? endPause(open, event.atMs) : open;
  const trip = isOfDay ? before : null;
  return withStops(before, event.type === 'exit' ? leave(trip, event, canOpen) : arrive(trip, event));
}

function leave(trip: OpenTrip | null, event: FenceEvent, canOpen: boolean): Settled {
  const { atMs, date, kind, ref } = event;
  const visit = trip && arrivalInside(trip, event);
  const departure = { exitAt: atMs, exitRef: fencePlace(event) };
  const left = visit && {
    ...trip,
    arrivals: arrivalsOf(trip).map((arrival) => (arrival === visit ? { ...visit, ...departure } : arrival)),
  };
  const settled = settleTrip(left || trip, atMs, true);
  const { open, closed, opened } = settled;
  if (open && left) return opened && !canOpen ? { open: null, closed, opened: false } : settled;
  // Leaving two neighbouring fences shortly after one another is a single departure.
  if (open && atMs - open.startedAt < DRIVE_BY_RULES.minDwellMs) return settled;
  if (!canOpen) return { open: null, closed, opened: false };
  return { open: newTrip(date, fencePlace(event), fenceKey(kind, ref), atMs), closed, opened: true };
}

function arrive(trip: OpenTrip | null, event: FenceEvent): Settled {
  const { atMs, kind, ref } = event;
  const fence = fenceKey(kind, ref);
  const settled = settleTrip(trip, atMs, true, (arrival) => arrival.fence !== fence);
  const { open, closed } = settled;
  if (!open) return settled;

  const age = atMs - open.startedAt;
  const arrivals = arrivalsOf(open);
  const isBack = !arrivals.length && open.fromFence === fence && age <= DRIVE_BY_RULES.rejoinWindowMs;
  if (isBack || age > MAX_OPEN_MS) return { open: null, closed, opened: false };

  const isInside = { exitAt: null, exitRef: null };
  const next = arrivals.some((arrival) => arrival.fence === fence)
    ? arrivals.map((arrival) => (arrival.fence === fence ? { ...arrival, ...isInside } : arrival))
    : [...arrivals, { fence, toRef: fencePlace(event), at: atMs, ...isInside }];
  return { ...settled, open: { ...open, arrivals: next } };
}

/** Adds the stops of the trip `before`, unless that trip is still open. */
function withStops(before: OpenTrip | null, after: Settled): TripStep {
  const isOver = before && !(after.open && isSameTrip(before, after.open));
  return {
    ...after,
    stops: (isOver && before.stops) || [],
    stopsDropped: (isOver && before.stopsDropped) || 0,
  };
}

const unchanged = (open: OpenTrip | null): TripStep => ({
  open,
  closed: [],
  opened: false,
  stops: [],
  stopsDropped: 0,
});

const isSameTrip = (a: OpenTrip, b: OpenTrip): boolean =>
  a.date === b.date && a.startedAt === b.startedAt && a.fromRef === b.fromRef;

/** The phone has reported where it was. `pauseSpot` is its last accurate fix, even if that isn't in `fixes`. */
export function applyFixes(
  open: OpenTrip | null,
  fixes: readonly LocationFix[],
  now: number,
  isStill: (movedAt: number, now: number) => boolean,
  pauseSpot: MapPoint | null,
): TripStep {
  if (!open) return { ...unchanged(open), stop: true };
  if (open.paused) return { ...unchanged(open), stop: false };

  const movedAt = fixes.at(-1)?.timestamp ?? open.movedAt;
  const settled = settleTrip({ ...open, points: [...open.points, ...fixes], movedAt }, now, false);
  const trip = settled.open;
  if (!trip || now - trip.startedAt > MAX_OPEN_MS) {
    return { ...withStops(open, { open: null, closed: settled.closed, opened: false }), stop: true };
  }
  if (!isStill(trip.movedAt, now)) return { ...withStops(open, settled), stop: false };

  const spot = pauseSpot ?? trip.points.at(-1);
  const pause = spot ? { lat: spot.lat, lng: spot.lng, since: trip.movedAt } : null;
  return { ...withStops(open, { ...settled, open: { ...trip, paused: true, pause } }), stop: true };
}

/** The phone has left the place where it stood still. */
export function applyResume(open: OpenTrip | null, movedAt: number): TripStep {
  if (!open?.paused || !Number.isFinite(movedAt)) {
    return { ...unchanged(open), resume: false };
  }
  const trip = endPause(open, movedAt);
  const resume = movedAt - trip.startedAt <= MAX_OPEN_MS;
  const next = resume ? { ...trip, paused: false, movedAt } : null;
  return { ...withStops(trip, { open: next, closed: [], opened: false }), resume };
}
