import type { MileageContext, MileageTrip } from './records';
import type { MileageSummary } from './summary';
import type { TripMark } from './totals';

export interface TripList {
  rows: MileageTrip[];
  /** There may be more. */
  capped: boolean;
}

/** The trips from one day to another, both included */
export async function loadTrips(_ctx: MileageContext, _from: string, _to: string): Promise<MileageTrip[]> {
  throw new Error('not built yet');
}

export async function loadTripMarks(_ctx: MileageContext, _from: string, _to: string): Promise<TripMark[]> {
  throw new Error('not built yet');
}

export async function searchTrips(_ctx: MileageContext, _text: string): Promise<TripList> {
  throw new Error('not built yet');
}

/** The trips that somebody should look at. `today` is the business's day. */
export async function loadNeedsYou(_ctx: MileageContext, _today: string): Promise<TripList> {
  throw new Error('not built yet');
}

/** All trips of a tax year, named by the calendar year in which it begins */
export async function loadYearTrips(_ctx: MileageContext, _year: number): Promise<MileageTrip[]> {
  throw new Error('not built yet');
}

/** Null when it can't be had, also for crew. Never throws. */
export async function loadMileageSummary(_start: string, _end: string): Promise<MileageSummary | null> {
  throw new Error('not built yet');
}
