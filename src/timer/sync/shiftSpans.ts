import { compareTexts } from '@/core/compareTexts';
import { endOfWorkOn } from '@/jobs/workEnd';
import { instantOf, type VisitLog } from '@/jobs/times/timerRules';
import { resolveClockTz } from './clockDay';

/** What a member's visits of one day say about their shift. */
export interface ShiftSpan {
  day: string;
  arrivedAt: string;
  /** The last departure that counts, if any; null while the member is at a job. */
  departedAt: string | null;
  /** The arrival at the job where the member still is; null if they have left. */
  openSince: string | null;
}

export type ClockedVisit = Pick<
  VisitLog,
  'arrivedAt' | 'departedAt' | 'inferredExit' | 'leftBy' | 'overlap'
> & {
  /** The day of the visit's shift, which may have begun before midnight. */
  day: string;
};

/** One span for each shift, the earliest first. */
export function groupVisitsByShift(visits: readonly ClockedVisit[], zone?: string | null): ShiftSpan[] {
  const byDay = new Map<string, ClockedVisit[]>();
  for (const visit of visits) {
    if (visit.overlap || Number.isNaN(instantOf(visit.arrivedAt))) continue;
    byDay.set(visit.day, [...(byDay.get(visit.day) ?? []), visit]);
  }
  return [...byDay]
    .map(([day, ofDay]) => spanOf(day, ofDay, resolveClockTz(zone)))
    .sort((a, b) => compareTexts(a.day, b.day));
}

function spanOf(day: string, visits: readonly ClockedVisit[], zone: string): ShiftSpan {
  const arrivals = visits.map(({ arrivedAt }) => instantOf(arrivedAt));
  const lastArrival = Math.max(...arrivals);
  const isOpen = visits.some((visit) => !visit.departedAt && instantOf(visit.arrivedAt) === lastArrival);
  const departures = visits.flatMap(({ arrivedAt, departedAt, inferredExit, leftBy }) => {
    const left = instantOf(departedAt);
    const departed = leftBy ? Math.min(instantOf(leftBy), Math.max(left, endOfWorkOn(day, zone))) : left;
    // A departure that was concluded from the next arrival ends no shift: the worker goes on working.
    const isOver = !inferredExit || leftBy;
    return isOver && departed >= instantOf(arrivedAt) ? departed : [];
  });
  const lastDeparture = Math.max(...departures);
  return {
    day,
    arrivedAt: isoOf(Math.min(...arrivals)),
    departedAt: !isOpen && departures.length ? isoOf(lastDeparture) : null,
    // Add a millisecond: a shift reopens only after its end.
    openSince: isOpen ? isoOf(Math.max(lastArrival, lastDeparture + 1)) : null,
  };
}

const isoOf = (instant: number): string => new Date(instant).toISOString();
