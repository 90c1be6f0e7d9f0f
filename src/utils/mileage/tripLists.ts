import type { DayMarks } from '@/app/ui/MonthCalendar';
import { compareTexts } from '@/core/compareTexts';
import type { MileageTrip } from './records';
import { countState, type InLog, type TripCountColumns } from './totals';
import { readDecimal } from './units';

// The mileage log's trips as its lists, its calendar and its search show them.

/** The fewest characters that a search needs */
const SEARCH_MIN = 2;
/** The most trips that a search shows, and that each of its queries reads */
export const SEARCH_CAP = 100;
/** The most trips that `loadNeedsYou` reads */
export const NEEDS_CAP = 200;

export interface CappedTrips {
  rows: MileageTrip[];
  /** There may be more. */
  capped: boolean;
}

/** Why somebody should look at the trip: it has no distance, or is held back from the deduction. */
export function needsAttention(
  trip: TripCountColumns,
  inLog: InLog,
  asOf: string,
): 'distance' | 'held' | null {
  if (trip.stale) return null;
  if (readDecimal(trip.miles_counted) === null) return 'distance';
  return inLog(trip) && countState(trip, asOf) === 'held' ? 'held' : null;
}

type TripDayMark = 'trip' | 'attention';

/** The mark of each day. With `attention`, one trip to check is enough for the mark "attention". */
export function dayMarks(
  trips: readonly TripCountColumns[],
  inLog: InLog,
  asOf: string,
  attention: boolean,
): Record<string, TripDayMark> {
  const marks: Record<string, TripDayMark> = {};
  for (const trip of trips) {
    if (attention && needsAttention(trip, inLog, asOf)) marks[trip.trip_date] = 'attention';
    else marks[trip.trip_date] ??= 'trip';
  }
  return marks;
}

export const calendarMarks = (
  marks: Readonly<Record<string, TripDayMark>>,
  colours: Readonly<Record<TripDayMark, string>>,
): DayMarks =>
  Object.fromEntries(Object.entries(marks).map(([day, mark]) => [day, { dotColor: colours[mark] }]));

/** The `ilike` pattern that finds the text anywhere in a column. Null if the text is too short */
export function likePattern(text: string): string | null {
  // The API takes a star for a wildcard too, and has no way to escape it.
  const wanted = text.replace(/[*\s]+/g, ' ').trim();
  return wanted.length < SEARCH_MIN ? null : `%${wanted.replace(/[\\%_]/g, '\\$&')}%`;
}

const legIndex = (trip: MileageTrip): number => trip.leg_index ?? Number.MAX_SAFE_INTEGER;

const byLeg = (a: MileageTrip, b: MileageTrip): number =>
  legIndex(a) - legIndex(b) || compareTexts(a.created_at, b.created_at);

/** The newest day first */
export function groupByDate(trips: readonly MileageTrip[]): [day: string, trips: MileageTrip[]][] {
  const days = new Map<string, MileageTrip[]>();
  for (const trip of [...trips].sort(byLeg)) {
    const ofDay = days.get(trip.trip_date);
    if (ofDay) ofDay.push(trip);
    else days.set(trip.trip_date, [trip]);
  }
  return [...days]
    .sort(([a], [b]) => compareTexts(b, a))
    .map(([day, ofDay]): [string, MileageTrip[]] => [day, orderDay(ofDay)]);
}

/** A day's trips, with those that were added by hand put among the others by their time */
export function orderDay(trips: readonly MileageTrip[]): MileageTrip[] {
  const timeOfManual = ({ source, started_at }: MileageTrip) => (source === 'manual' && started_at) || null;
  const ordered = trips.filter((trip) => !timeOfManual(trip));
  const timed = trips.flatMap((trip) => {
    const time = timeOfManual(trip);
    return time ? { trip, time } : [];
  });
  for (const { trip, time } of timed.sort((a, b) => compareTexts(a.time, b.time))) {
    const next = ordered.findIndex(({ started_at }) => started_at && started_at > time);
    ordered.splice(next < 0 ? ordered.length : next, 0, trip);
  }
  return ordered;
}

const newestFirst = (trips: readonly MileageTrip[]): MileageTrip[] =>
  groupByDate(trips).flatMap(([, ofDay]) => ofDay);

/** The answers of several queries as one list, each trip once */
export function mergeResults(lists: readonly (readonly MileageTrip[])[], cap: number): CappedTrips {
  const found = new Map<string, MileageTrip>();
  for (const trip of lists.flat()) if (!found.has(trip.id)) found.set(trip.id, trip);
  return {
    rows: newestFirst([...found.values()]).slice(0, cap),
    capped: found.size > cap || lists.some(({ length }) => length >= cap),
  };
}

export const needsYouRows = (trips: readonly MileageTrip[], inLog: InLog, asOf: string): MileageTrip[] =>
  newestFirst(trips.filter((trip) => needsAttention(trip, inLog, asOf)));
