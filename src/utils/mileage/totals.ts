import { getIsoDateInTz, toDateKey } from '@/core/businessDay';
import { compareTexts } from '@/core/compareTexts';
import { fromCents } from '@/core/money';
import { effectiveRates, rateForDate, rateLabel } from './rates';
import type { MileageRate, MileageTrip, Vehicle } from './records';
import { type DistanceUnit, readDecimal, toHundredths } from './units';

// Which trips count towards the business's deduction, and what they add up to. `mileage_summary` in the database counts
// by the same rules: change both together, with their common cases in `tests/support/mileageCases.ts`.

/** Seven days after the drive, a trip counts by itself, unless something about it is doubtful. */
const COUNT_WINDOW_MS = 7 * 24 * 3_600_000;

/** What decides whether a trip counts: the columns of `TRIP_MARK_SELECT` */
export type TripCountColumns = Pick<
  MileageTrip,
  | 'id'
  | 'trip_date'
  | 'miles_counted'
  | 'stale'
  | 'classification'
  | 'confirmed_at'
  | 'ever_confirmed_at'
  | 'source'
  | 'edited'
  | 'missed_fence'
  | 'recorded_flag'
  | 'method'
  | 'vehicle_id'
  | 'driver_id'
>;

/** "held" waits for a user to check it, "pending" for its seven days to pass. */
export type CountState = 'counted' | 'held' | 'pending' | 'excluded';

/** Whether a trip belongs in the log. Crew's drives in their own cars don't. */
export type InLog = (trip: Pick<MileageTrip, 'vehicle_id' | 'driver_id'>) => boolean;

const everyTrip: InLog = () => true;

/** `asOf` is today in the business's zone. */
export function countState(trip: TripCountColumns, asOf: string): CountState {
  const { stale, classification, miles_counted, source, method, recorded_flag } = trip;
  if (stale || classification !== 'business' || readDecimal(miles_counted) === null) return 'excluded';
  if (trip.confirmed_at || source === 'manual' || trip.edited) return 'counted';
  const isDoubtful = trip.missed_fence || (method === 'recorded' && !!recorded_flag);
  // With only `ever_confirmed_at` set, somebody has taken the confirmation back.
  if (isDoubtful || trip.ever_confirmed_at) return 'held';
  return Date.parse(asOf) - Date.parse(trip.trip_date) >= COUNT_WINDOW_MS ? 'counted' : 'pending';
}

/** Today in the zone, or on the phone when the zone is unknown */
export const businessToday = (tz: string): string => getIsoDateInTz(tz, new Date());

/** `ownership` is by vehicle id, and includes removed vehicles. */
export const businessLogRule =
  (businessId: string, ownership: Readonly<Record<string, Vehicle['ownership']>>): InLog =>
  ({ vehicle_id, driver_id }) =>
    vehicle_id ? ownership[vehicle_id] === 'business' : driver_id === businessId;

/** Distances in miles, and numbers of trips */
export interface MileageTotals {
  business: number;
  commuting: number;
  personal: number;
  total: number;
  /** Trips without a distance */
  needMiles: number;
  heldBusiness: number;
  pendingBusiness: number;
  stale: number;
}

export function mileageTotals(
  trips: readonly TripCountColumns[],
  inLog = everyTrip,
  asOf = toDateKey(),
): MileageTotals {
  const hundredths = { business: 0, commuting: 0, personal: 0 };
  const counts = { needMiles: 0, heldBusiness: 0, pendingBusiness: 0, stale: 0 };
  for (const trip of trips) {
    if (!inLog(trip)) continue;
    const miles = readDecimal(trip.miles_counted);
    if (trip.stale) counts.stale += 1;
    else if (miles === null) counts.needMiles += 1;
    else {
      hundredths[trip.classification] += toHundredths(miles);
      const state = countState(trip, asOf);
      if (state === 'held') counts.heldBusiness += 1;
      if (state === 'pending') counts.pendingBusiness += 1;
    }
  }
  const { business, commuting, personal } = hundredths;
  return {
    business: business / 100,
    commuting: commuting / 100,
    personal: personal / 100,
    total: (business + commuting + personal) / 100,
    ...counts,
  };
}

export interface PricedTrip<Trip extends TripCountColumns = TripCountColumns> {
  trip: Trip;
  miles: number | null;
  /** The rate of the trip's day */
  rate: MileageRate | null;
  inLog: boolean;
  /** It is in the deduction. */
  counts: boolean;
}

export function priceTrips<Trip extends TripCountColumns>(
  trips: readonly Trip[],
  rates: readonly MileageRate[],
  country: string,
  inLog = everyTrip,
  asOf = toDateKey(),
): PricedTrip<Trip>[] {
  const inForce = effectiveRates(rates, country);
  return trips.map((trip) => {
    const rate = rateForDate(inForce, country, trip.trip_date);
    const isInLog = inLog(trip);
    return {
      trip,
      miles: readDecimal(trip.miles_counted),
      rate,
      inLog: isInLog,
      counts: isInLog && !!rate && countState(trip, asOf) === 'counted',
    };
  });
}

/** What is deducted at one rate */
export interface DeductionBand {
  cents_per_mile: number;
  miles: number;
  cents: number;
}

export interface DeductionLine {
  miles: number;
  /** In dollars */
  amount: number;
  cents: number;
  /** The bands' rates, in cents per mile */
  rates: number[];
  bands: DeductionBand[];
  /** How many trips are deducted */
  trips: number;
  /** How many more would be deducted if their day had a published rate */
  noRate: number;
}

export function deductionLine(
  trips: readonly TripCountColumns[],
  rates: readonly MileageRate[],
  country: string,
  start: string,
  end: string,
  inLog = everyTrip,
  asOf = toDateKey(),
): DeductionLine {
  const ofPeriod = trips
    .filter(({ trip_date }) => start <= trip_date && trip_date <= end)
    .sort((a, b) => compareTexts(a.trip_date, b.trip_date));
  const line = { trips: 0, noRate: 0 };
  /** In hundredths of miles, by rate. Two years with the same rate are one band. */
  const distances = new Map<number, number>();
  for (const { trip, miles, rate, inLog: isInLog } of priceTrips(ofPeriod, rates, country, inLog, asOf)) {
    if (!isInLog || miles === null || countState(trip, asOf) !== 'counted') continue;
    if (!rate) {
      line.noRate += 1;
      continue;
    }
    line.trips += 1;
    const { cents_per_mile } = rate;
    distances.set(cents_per_mile, (distances.get(cents_per_mile) ?? 0) + toHundredths(miles));
  }
  const bands = [...distances].map(([cents_per_mile, distance]) => ({
    cents_per_mile,
    miles: distance / 100,
    // Whole numbers until the end, or some half cents would be rounded down
    cents: Math.round((distance * toHundredths(cents_per_mile)) / 10_000),
  }));
  const cents = bands.reduce((sum, band) => sum + band.cents, 0);
  return {
    miles: [...distances.values()].reduce((sum, distance) => sum + distance, 0) / 100,
    amount: fromCents(cents),
    cents,
    rates: bands.map(({ cents_per_mile }) => cents_per_mile),
    bands,
    ...line,
  };
}

/** "120.5 mi × 70¢/mi + 80 mi × 72.5¢/mi" */
export const bandsLabel = (
  bands: readonly DeductionBand[],
  formatDistance: (miles: number) => string,
  unit: DistanceUnit = 'mi',
): string =>
  bands
    .map(({ miles, cents_per_mile }) => `${formatDistance(miles)} × ${rateLabel([cents_per_mile], unit)}`)
    .join(' + ');
