import type { Update } from '@/core/database';
import type { PlannedLeg } from './dayPlan';
import type { PricedLeg } from './countedMiles';
import type { MileageTrip, TripDraft } from './records';
import { countState } from './totals';

// Finds what to write so that a day's automatic trips match its planned drives. A planned trip that a person confirmed
// or edited, or that already counts towards the deduction, is never overwritten.

const LONGEST_TEXT = 300;

interface TripRowScope {
  businessId: string;
  driverId: string;
  date: string;
  vehicleId: string | null;
}

/** What a rebuild may change of a trip, besides `stale` */
const REBUILT_COLUMNS = [
  'vehicle_id',
  'leg_index',
  'from_kind',
  'from_job_id',
  'from_label',
  'from_lat',
  'from_lng',
  'to_kind',
  'to_job_id',
  'to_label',
  'to_lat',
  'to_lng',
  'started_at',
  'ended_at',
  'miles_recorded',
  'miles_lookup',
  'miles_counted',
  'method',
  'purpose',
  'classification',
  'missed_fence',
  'recorded_flag',
  'lookup_source',
  'lookup_fetched_at',
  'lookup_data_date',
] as const satisfies (keyof MileageTrip)[];

/** The columns that a rebuild writes for a new trip */
export type TripRow = Pick<
  MileageTrip,
  'user_id' | 'driver_id' | 'trip_date' | 'auto_key' | 'source' | (typeof REBUILT_COLUMNS)[number]
>;

export const tripRow = (scope: TripRowScope, leg: PricedLeg): TripRow => ({
  user_id: scope.businessId,
  driver_id: scope.driverId,
  vehicle_id: scope.vehicleId,
  trip_date: scope.date,
  leg_index: leg.legIndex,
  auto_key: leg.key,
  source: 'auto',
  from_kind: leg.from.kind,
  from_job_id: leg.from.jobId,
  from_label: shortened(leg.from.label),
  from_lat: leg.from.point?.lat ?? null,
  from_lng: leg.from.point?.lng ?? null,
  to_kind: leg.to.kind,
  to_job_id: leg.to.jobId,
  to_label: shortened(leg.to.label),
  to_lat: leg.to.point?.lat ?? null,
  to_lng: leg.to.point?.lng ?? null,
  started_at: leg.startedAt,
  ended_at: leg.endedAt,
  miles_recorded: leg.milesRecorded,
  miles_lookup: leg.milesLookup,
  miles_counted: leg.milesCounted,
  method: leg.method,
  purpose: shortened(leg.purpose),
  classification: leg.classification,
  missed_fence: leg.missedFence || leg.ambiguousRecording || leg.evidenceMissing,
  recorded_flag: leg.recordedFlag,
  lookup_source: leg.lookupSource,
  lookup_fetched_at: leg.lookupFetchedAt,
  lookup_data_date: leg.lookupDataDate,
});

/** Never cuts a character in half: the database would refuse it. */
export const shortened = (text: string): string => Array.from(text).slice(0, LONGEST_TEXT).join('');

interface DayWrites {
  inserts: TripRow[];
  updates: { id: string; patch: Update<'mileage_trips'> }[];
}

interface WriteOptions {
  /** Trips with a recorded distance are neither overwritten nor deleted. */
  keepRecorderRows: boolean;
  /** Today */
  asOf: string;
}

/** The writes that bring the planned drives into the log. `existing` includes the trips added by hand. */
export function planDayWrites(
  rows: readonly TripRow[],
  existing: readonly MileageTrip[],
  options: WriteOptions,
): DayWrites {
  const stored = automaticTrips(existing);
  const updates = rows.flatMap((row) => {
    const old = stored.get(row.auto_key);
    if (!old || isLocked(old, options)) return [];
    const changed = REBUILT_COLUMNS.filter((column) => !isSameValue(old[column], row[column]));
    const patch = Object.fromEntries(changed.map((column) => [column, row[column]]));
    return changed.length ? [{ id: old.id, patch }] : [];
  });
  return {
    inserts: withoutAddedByHand(
      rows.filter(({ auto_key }) => !stored.has(auto_key)),
      existing,
    ),
    updates,
  };
}

/** The keys of the drives whose trips may be written. Only these need a road distance. */
export function keysToWrite(
  legs: readonly PlannedLeg[],
  existing: readonly MileageTrip[],
  options: WriteOptions,
): string[] {
  const stored = automaticTrips(existing);
  const added = legs
    .filter(({ key }) => !stored.has(key))
    .map(({ key, from, to }) => ({ key, from_label: shortened(from.label), to_label: shortened(to.label) }));
  const changeable = legs.filter(({ key }) => {
    const old = stored.get(key);
    return old && !isLocked(old, options);
  });
  return [...withoutAddedByHand(added, existing), ...changeable].map(({ key }) => key);
}

const automaticTrips = (existing: readonly MileageTrip[]): Map<string | null, MileageTrip> =>
  new Map(
    existing
      .filter(({ source, auto_key }) => source === 'auto' && auto_key)
      .map((row) => [row.auto_key, row]),
  );

const isLocked = (row: MileageTrip, options: WriteOptions): boolean =>
  isKept(row, options) || countsByAge(row, options.asOf);

/** What somebody has confirmed or edited and, with `keepRecorderRows`, trips with a recorded distance */
const isKept = (row: MileageTrip, { keepRecorderRows }: WriteOptions): boolean =>
  isTouched(row) || (keepRecorderRows && isRecorderRow(row));

type Places = Pick<MileageTrip, 'from_label' | 'to_label'>;

/** Leaves out drives that somebody has already added by hand. Each trip added by hand replaces only one drive. */
function withoutAddedByHand<Drive extends Places>(
  drives: readonly Drive[],
  existing: readonly MileageTrip[],
): Drive[] {
  const byHand = existing.filter(({ source }) => source === 'manual');
  return drives.filter((drive) => {
    const same = byHand.findIndex((trip) => isSameDrive(trip, drive));
    if (same !== -1) byHand.splice(same, 1);
    return same === -1;
  });
}

/** Compares both labels, ignoring case and extra spaces. The database has the same rule in `is_driven_by_hand`. */
const isSameDrive = (byHand: Places, automatic: Places): boolean =>
  isSamePlace(byHand.from_label, automatic.from_label) && isSamePlace(byHand.to_label, automatic.to_label);

/**
 * The label of a job without an address is only the client's name. A place that was picked by hand may continue with
 * the address, so only the beginning is compared.
 */
const isSamePlace = (byHand: string, automatic: string): boolean =>
  `${tidied(byHand)}, `.startsWith(`${tidied(automatic)}, `);

const tidied = (label: string): string => label.trim().toLowerCase().replace(/\s+/g, ' ');

/** Whether an automatic trip of that day is the same drive as the one being saved */
export const duplicatesAutoLeg = (
  { date, fromLabel, toLabel }: Pick<TripDraft, 'date' | 'fromLabel' | 'toLabel'>,
  rows: readonly Pick<MileageTrip, 'source' | 'trip_date' | 'from_label' | 'to_label'>[],
): boolean => {
  const places = { from_label: fromLabel, to_label: toLabel };
  return rows.some((row) => row.source === 'auto' && row.trip_date === date && isSameDrive(places, row));
};

const AN_INSTANT = /T\d{2}:/;

type Value = TripRow[(typeof REBUILT_COLUMNS)[number]];

/** The database formats numbers and instants in its own way. */
function isSameValue(a: Value, b: Value): boolean {
  if (a === b) return true;
  if (a == null || b == null) return a == b;
  if (typeof a === 'number' || typeof b === 'number') return Number(a) === Number(b);
  const areInstants = [a, b].every((value) => typeof value === 'string' && AN_INSTANT.test(value));
  return areInstants && Date.parse(String(a)) === Date.parse(String(b));
}

const isTouched = ({ confirmed_at, ever_confirmed_at, edited }: MileageTrip): boolean =>
  !!confirmed_at || !!ever_confirmed_at || edited;

const countsByAge = (row: MileageTrip, asOf: string): boolean =>
  countState({ ...row, stale: false }, asOf) === 'counted';

const isRecorderRow = ({ method, miles_recorded }: MileageTrip): boolean =>
  method === 'recorded' || miles_recorded !== null;

interface PlannedDay extends WriteOptions {
  legs: readonly PlannedLeg[];
  /** All drivers' jobs of the day */
  jobIds: ReadonlySet<string>;
}

/**
 * Finds a driver's automatic trips that the plan no longer has. `gone` are to be deleted. `retired` no longer count
 * towards the deduction, but stay for somebody to check.
 */
export function unplannedTrips(
  rows: readonly MileageTrip[],
  day: PlannedDay,
): Record<'gone' | 'retired', MileageTrip[]> {
  const { legs, jobIds, asOf } = day;
  const isPlanned = plannedIn(legs);
  const driven = new Set(legs.flatMap(({ from, to }) => [from.ref, to.ref]));
  const isReplaced = (row: MileageTrip) =>
    legs.length > 0 && placesOf(row).every((place) => jobIds.has(place) || driven.has(place));
  const isDrivenOtherwise = (row: MileageTrip) => placesOf(row).every((place) => driven.has(place));
  const hasLeft = (row: MileageTrip) =>
    placesOf(row).some((place) => place !== 'start' && place !== 'end' && !jobIds.has(place));
  const unplanned = rows.filter(
    (row) => row.source === 'auto' && row.auto_key && !row.kept_at && !isPlanned(row),
  );
  const gone = unplanned.filter((row) => !isKept(row, day) && (!countsByAge(row, asOf) || isReplaced(row)));
  return {
    gone,
    retired: unplanned.filter(
      (row) =>
        !row.stale && !gone.includes(row) && (!isTouched(row) || hasLeft(row) || isDrivenOtherwise(row)),
    ),
  };
}

/** The two places of a trip, written like `ref` in a planned drive */
const placesOf = (row: MileageTrip): [from: string, to: string] => [
  (row.from_kind === 'job' ? row.from_job_id : row.from_kind) ?? '',
  (row.to_kind === 'job' ? row.to_job_id : row.to_kind) ?? '',
];

const plannedIn = (legs: readonly PlannedLeg[]) => {
  const keys = new Set<string | null>(legs.map(({ key }) => key));
  return ({ auto_key }: MileageTrip): boolean => keys.has(auto_key);
};

/** Stale trips that the plan has again */
export function unstaleTripIds(rows: readonly MileageTrip[], legs: readonly PlannedLeg[]): string[] {
  const isPlanned = plannedIn(legs);
  return rows
    .filter((row) => row.source === 'auto' && row.stale && !row.kept_at && isPlanned(row))
    .map(({ id }) => id);
}
