import { compareTexts } from '@/core/compareTexts';
import type { GeofenceEvent } from './eventQueue';
import { AUTOTIMER_RULES, instantOf, type VisitLog } from './rules';

// Makes visits of one worker's arrivals and departures. Fences of neighbouring jobs overlap, so the worker can be
// inside several at once: the first is the current visit, the others are candidates that take over when it ends.

const { minDwellMs, rejoinWindowMs, duplicateWindowMs, maxInferredVisitMs, maxRealVisitMs } = AUTOTIMER_RULES;

/** A stay within one job's fence. */
interface Stay {
  jobId: string;
  arrivedAt: number;
  /** When the fence was entered. A candidate arrives later: when the visit before it ends. */
  enteredAt: number;
  departedAt?: number;
  /** The first departure that may still be taken back: the worker could return. */
  pendingExit?: number;
  isCandidate: boolean;
  wasCandidate: boolean;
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
  const guesses = accepted.filter(({ event }) => event.shiftEndedAt);
  const logs = [...closed, ...open, ...overlong]
    .sort((a, b) => a.arrivedAt - b.arrivedAt || compareTexts(a.jobId, b.jobId))
    .map((stay) => {
      const guess = guesses.find(({ event, at }) => event.jobId === stay.jobId && at === stay.departedAt);
      return logOf(stay, workerId, guess?.event.shiftEndedAt);
    });
  const isRecent = ({ isCandidate, departedAt = 0 }: Stay) =>
    !isCandidate && end - departedAt <= rejoinWindowMs;
  const unfinished = [...open, ...[...closed, ...short].filter(isRecent)];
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

  const begin = (jobId: string, at: number, isCandidate = false): Stay => ({
    jobId,
    arrivedAt: at,
    enteredAt: at,
    isCandidate,
    wasCandidate: isCandidate,
  });

  /** Returns the stay if it was a visit. */
  function closeCurrent(at: number, isInferred = false): Stay | undefined {
    const stay = current!;
    current = undefined;
    const length = at - stay.arrivedAt;
    if (length > maxRealVisitMs) {
      overlong.push(stay);
      return undefined;
    }
    stay.departedAt = at;
    if (length < minDwellMs) {
      short.push(stay);
      discarded += 1;
      return undefined;
    }
    stay.isInferred = isInferred;
    closed.push(stay);
    return stay;
  }

  function take(candidate: Stay): Stay {
    candidates.delete(candidate.jobId);
    candidate.arrivedAt = Math.max(candidate.arrivedAt, handedOverAt);
    return candidate;
  }

  function promoteCandidate(after?: Stay): void {
    handedOverAt = after?.departedAt ?? handedOverAt;
    const [first] = candidates.values();
    if (first) current = Object.assign(take(first), { isCandidate: false });
  }

  function discardCandidates(): void {
    discarded += candidates.size;
    candidates.clear();
  }

  function exit(jobId: string, at: number, isProven?: boolean): void {
    if (current?.jobId === jobId) {
      if (!isProven) {
        current.pendingExit ??= at;
        return;
      }
      const visit = closeCurrent(current.pendingExit ?? at);
      if (visit) visit.isProven = true;
      discardCandidates();
      return;
    }
    const left = current?.pendingExit;
    if (left !== undefined && candidates.size && at - left > rejoinWindowMs) {
      promoteCandidate(closeCurrent(left));
      if (current?.jobId === jobId) {
        current.pendingExit = at;
        return;
      }
    }
    const candidate = candidates.get(jobId);
    if (!candidate) return;
    take(candidate);
    if (at - candidate.arrivedAt < minDwellMs) {
      discarded += 1;
    } else {
      candidate.departedAt = at;
      closed.push(candidate);
    }
  }

  function enter(jobId: string, at: number): void {
    // The end was missed, say by a flat phone. Else all later visits would be candidates, for ever.
    if (current && current.pendingExit === undefined && at - current.arrivedAt > maxRealVisitMs) {
      closeCurrent(at);
      promoteCandidate();
    }
    const left = current?.pendingExit;
    if (!current) {
      current = begin(jobId, at);
    } else if (current.jobId !== jobId) {
      if (left !== undefined) {
        closeCurrent(left);
        current = begin(jobId, at);
        discardCandidates();
      } else if (!candidates.has(jobId)) {
        candidates.set(jobId, begin(jobId, at, true));
      }
    } else if (left !== undefined && at - left <= rejoinWindowMs) {
      current.pendingExit = undefined;
    } else if (left !== undefined) {
      const visit = closeCurrent(left);
      if (candidates.size) {
        promoteCandidate(visit);
        candidates.set(jobId, begin(jobId, at, true));
      } else {
        current = begin(jobId, at);
      }
    }
  }

  for (const { event, at } of events) {
    if (event.type === 'enter') enter(event.jobId, at);
    else exit(event.jobId, at, event.proven);
  }

  const left = current?.pendingExit;
  if (current && left !== undefined) {
    const isFinal = end - left > rejoinWindowMs || left - current.arrivedAt > maxRealVisitMs;
    const visit = closeCurrent(left);
    if (isFinal) promoteCandidate(visit);
  }
  const [next] = candidates.values();
  if (current && !current.wasCandidate && next) {
    // The worker has been at the next job for a while: this one's departure was missed.
    const length = next.arrivedAt - current.arrivedAt;
    const isSettled = end - next.arrivedAt > Math.max(minDwellMs, rejoinWindowMs);
    if (isSettled && length >= minDwellMs && length <= maxInferredVisitMs) {
      closeCurrent(next.arrivedAt, true);
      promoteCandidate();
    }
  }
  const open = [...(current ? [current] : []), ...[...candidates.values()].map(take)];
  return { closed, short, overlong, open, discarded };
}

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
