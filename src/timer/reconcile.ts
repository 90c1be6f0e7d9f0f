import { compareTexts } from '@/core/compareTexts';
import type { MapPoint } from '@/scheduling/mapPoint';
import { haversineM } from '@/scheduling/route';
import type { GeofenceEvent } from './eventQueue';
import { AUTOTIMER_RULES, instantOf, type VisitLog } from './rules';

// Makes visits of one worker's arrivals and departures. Phones report them late, twice and in any order, or not at all.
// So each says no more than where the worker is by then: who has reached a job has left all those whose fences don't
// touch its own. Fences of neighbouring jobs overlap, so the worker can be inside several at once: the first is the
// current visit, the others are candidates that take over when it ends.

const { minDwellMs, rejoinWindowMs, duplicateWindowMs, geofenceRadiusM, maxInferredVisitMs, maxRealVisitMs } =
  AUTOTIMER_RULES;

/** A stay within one job's fence. */
interface Stay {
  jobId: string;
  place?: MapPoint;
  arrivedAt: number;
  /** When the fence was entered. A candidate arrives later: when the visit before it ends. */
  enteredAt: number;
  departedAt?: number;
  /** The first departure that may still be taken back: the worker could return. */
  pendingExit?: number;
  isCandidate: boolean;
  /** No departure was reported. */
  isInferred?: boolean;
  isProven?: boolean;
}

interface Timed {
  event: GeofenceEvent;
  index: number;
  at: number;
  enteredAt: number;
}

export interface ReconcileResult {
  logs: VisitLog[];
  /** The events that must stay queued. */
  remaining: GeofenceEvent[];
  /** How many stays were no visits. */
  discarded: number;
}

export function reconcileEvents(
  events: readonly GeofenceEvent[],
  workerId: string,
  now: number,
): ReconcileResult {
  const { accepted, duplicates } = sortOut(events);
  const end = Math.max(accepted.at(-1)?.at ?? 0, now);
  const { closed, short, overlong, open, discarded } = staysOf(accepted, end);
  // The departure may still be reported, or taken back.
  const isRecent = ({ departedAt = 0 }: Stay) => end - departedAt <= rejoinWindowMs;
  const guesses = accepted.filter(({ event }) => event.shiftEndedAt);
  const logs = [...closed, ...open, ...overlong]
    .sort((a, b) => a.arrivedAt - b.arrivedAt || compareTexts(a.jobId, b.jobId))
    .map((stay) => {
      const guess = guesses.find(({ event, at }) => event.jobId === stay.jobId && at === stay.departedAt);
      const isInferred = stay.isInferred && !isRecent(stay);
      return logOf({ ...stay, isInferred }, workerId, guess?.event.shiftEndedAt);
    });
  const unfinished = [
    ...open,
    ...[...closed, ...short].filter((stay) => !stay.isCandidate && isRecent(stay)),
  ];
  const left = events.filter((_event, index) => !duplicates.has(index));
  return { logs, remaining: stillNeeded(left, unfinished), discarded };
}

/** In the order in which they happened, without those that repeat the one before. */
function sortOut(events: readonly GeofenceEvent[]) {
  const timed = events
    .map((event, index): Timed => {
      const at = instantOf(event.at);
      return { event, index, at, enteredAt: event.enteredAt ? instantOf(event.enteredAt) || 0 : at };
    })
    .filter(({ event, at }) => event.jobId && !Number.isNaN(at))
    .sort((a, b) => a.at - b.at || a.enteredAt - b.enteredAt);

  const duplicates = new Set<number>();
  const lastOf = new Map<string, Timed>();
  const accepted = timed.filter((next) => {
    const { event, index, at } = next;
    const last = lastOf.get(event.jobId);
    if (last?.event.type === event.type && at - last.at < duplicateWindowMs) {
      duplicates.add(index);
      return false;
    }
    lastOf.set(event.jobId, next);
    return true;
  });
  return { accepted, duplicates };
}

function staysOf(events: readonly Timed[], end: number) {
  const closed: Stay[] = [];
  const short: Stay[] = [];
  const overlong: Stay[] = [];
  let discarded = 0;
  let current: Stay | undefined;
  /** By job, in the order in which they began. */
  const candidates = new Map<string, Stay>();
  /** When the last visit ended after which a candidate took over: none of them arrived before. */
  let handedOverAt = -Infinity;

  const begin = ({ jobId, place }: GeofenceEvent, at: number, isCandidate = false): Stay => ({
    jobId,
    place,
    arrivedAt: at,
    enteredAt: at,
    isCandidate,
  });

  /** Returns whether the stay was a visit. */
  function closeCurrent(at: number, how: Pick<Stay, 'isInferred' | 'isProven'> = {}): boolean {
    const stay = Object.assign(current!, { departedAt: at, ...how });
    current = undefined;
    const isVisit = at - stay.arrivedAt >= minDwellMs;
    (isVisit ? closed : short).push(stay);
    if (!isVisit) discarded += 1;
    return isVisit;
  }

  function take(candidate: Stay): Stay {
    candidates.delete(candidate.jobId);
    candidate.arrivedAt = Math.max(candidate.arrivedAt, handedOverAt);
    return candidate;
  }

  function promoteCandidate(): void {
    const [first] = candidates.values();
    if (first) current = Object.assign(take(first), { isCandidate: false });
  }

  function handOver(...left: Parameters<typeof closeCurrent>): void {
    if (closeCurrent(...left)) [handedOverAt] = left;
    promoteCandidate();
  }

  /** Ends what is over for sure by then. */
  function settle(now: number): void {
    if (!current) return;
    const { pendingExit: left, arrivedAt } = current;
    if (left !== undefined && now - left > rejoinWindowMs) {
      handOver(left);
    } else if (left === undefined && now - arrivedAt > maxRealVisitMs) {
      overlong.push(current);
      current = undefined;
      promoteCandidate();
    } else {
      return;
    }
    settle(now);
  }

  function exit({ jobId, proven: isProven }: GeofenceEvent, at: number): void {
    if (current?.jobId === jobId) {
      current.pendingExit ??= at;
      if (isProven) handOver(current.pendingExit, { isProven });
      return;
    }
    const candidate = candidates.get(jobId);
    if (!candidate) {
      // It comes after the arrival at the next job, which has ended the stay.
      const stay = closed.findLast((known) => known.jobId === jobId);
      if (stay?.isInferred && at - stay.departedAt! <= rejoinWindowMs) {
        Object.assign(stay, { isInferred: false, isProven });
      }
      return;
    }
    take(candidate);
    if (at - candidate.arrivedAt < minDwellMs) {
      discarded += 1;
    } else {
      candidate.departedAt = at;
      closed.push(candidate);
    }
  }

  function enter(event: GeofenceEvent, at: number): void {
    if (!current) {
      current = begin(event, at);
    } else if (current.jobId === event.jobId) {
      current.pendingExit = undefined;
    } else if (current.pendingExit !== undefined || isApart(current, event)) {
      const { pendingExit: left } = current;
      closeCurrent(left ?? at, { isInferred: left === undefined });
      discarded += candidates.size;
      candidates.clear();
      current = begin(event, at);
    } else if (!candidates.has(event.jobId)) {
      candidates.set(event.jobId, begin(event, at, true));
    }
  }

  for (const { event, at } of events) {
    settle(at);
    if (event.type === 'enter') enter(event, at);
    else exit(event, at);
  }
  settle(end);

  const [next] = candidates.values();
  if (current?.pendingExit !== undefined) {
    closeCurrent(current.pendingExit); // for now
  } else if (current && next && !(current.place && next.place)) {
    // Nobody knows whether the fences touch. But the worker has been at the next job for a while.
    const length = next.arrivedAt - current.arrivedAt;
    const isSettled = end - next.arrivedAt > Math.max(minDwellMs, rejoinWindowMs);
    if (isSettled && length >= minDwellMs && length <= maxInferredVisitMs) {
      handOver(next.arrivedAt, { isInferred: true });
    }
  }
  const open = [...(current ? [current] : []), ...[...candidates.values()].map(take)];
  return { closed, short, overlong, open, discarded };
}

const isApart = ({ place: a }: Pick<Stay, 'place'>, { place: b }: GeofenceEvent): boolean =>
  !!a && !!b && haversineM(a, b) > 2 * geofenceRadiusM;

/** The events from which the next run makes the unfinished stays again. */
function stillNeeded(events: readonly GeofenceEvent[], unfinished: readonly Stay[]): GeofenceEvent[] {
  const staysOfJob = new Map<string, Stay[]>();
  for (const stay of unfinished) staysOfJob.set(stay.jobId, [...(staysOfJob.get(stay.jobId) ?? []), stay]);
  return events.flatMap((event) => {
    const stays = staysOfJob.get(event.jobId) ?? [];
    const at = instantOf(event.at);
    const moved = stays.find(({ enteredAt, arrivedAt }) => at >= enteredAt && at < arrivedAt);
    if (event.type === 'enter' && moved) {
      return { ...event, at: isoOf(moved.arrivedAt), enteredAt: event.enteredAt ?? event.at };
    }
    return stays.some(({ arrivedAt }) => at >= arrivedAt) ? event : [];
  });
}

const isoOf = (instant: number): string => new Date(instant).toISOString();

function logOf(stay: Stay, workerId: string, shiftEndedAt?: string): VisitLog {
  const { jobId, arrivedAt, departedAt, isInferred, isCandidate, isProven } = stay;
  return {
    jobId,
    workerId,
    arrivedAt: isoOf(arrivedAt),
    departedAt: departedAt === undefined ? null : isoOf(departedAt),
    source: 'auto',
    ...((isInferred || shiftEndedAt) && { inferredExit: true }),
    ...(shiftEndedAt && { shiftEndedAt }),
    ...(isCandidate && { overlap: true }),
    ...(isProven && { provenExit: true }),
  };
}
