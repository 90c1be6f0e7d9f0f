import type { Update } from '@/core/database';
import type { PlannedLeg } from './dayPlan';
import type { PricedLeg } from './pricing';
import type { MileageTrip, TripDraft } from './records';
import { countState } from './totals';

// From the planned drives of a day to its automatic trips: what is to be written. What a person confirmed or edited, or
// what counts already, is never written anew.

const LONGEST_TEXT = 300;

/** Whose trips they are */
interface TripRowScope {
  businessId: string;
  driverId: string;
  date: string;
  vehicleId: string | null;
}

/** What a rebuild may change of a trip */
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

/** An automatic trip as it is written */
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

/** By whole characters: the database refuses half an emoji. */
export const shortened = (text: string): string => Array.from(text).slice(0, LONGEST_TEXT).join('');

interface DayWrites {
  inserts: TripRow[];
  updates: { id: string; patch: Update<'mileage_trips'> }[];
  /** Ids */
  deletes: string[];
}

interface WriteOptions {
  /** What another phone recorded stays as it is. */
  keepRecorderRows: boolean;
  /** Today */
  asOf: string;
}

/** What makes the driver's trips of the day those of the plan. `existing` has the trips added by hand too. */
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
  const planned = new Set(rows.map(({ auto_key }) => auto_key));
  const gone = [...stored.values()].filter((row) => !planned.has(row.auto_key) && !isLocked(row, options));
  return {
    inserts: withoutAddedByHand(
      rows.filter(({ auto_key }) => !stored.has(auto_key)),
      existing,
    ),
    updates,
    deletes: gone.map(({ id }) => id),
  };
}

/** The keys of the drives whose trips may be written: no other needs its road looked up. */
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

/** By their keys */
const automaticTrips = (existing: readonly MileageTrip[]): Map<string | null, MileageTrip> =>
  new Map(
    existing
      .filter(({ source, auto_key }) => source === 'auto' && auto_key)
      .map((row) => [row.auto_key, row]),
  );

const isLocked = (row: MileageTrip, { keepRecorderRows, asOf }: WriteOptions): boolean =>
  isProtectedTrip(row, asOf) || (keepRecorderRows && isRecorderRow(row));

type Places = Pick<MileageTrip, 'from_label' | 'to_label'>;

/** A drive that was added by hand before it was planned would count twice. Each such trip stands for one drive. */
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

/** By both labels, however they are spaced and capitalised. The database has the same rule in `is_driven_by_hand`. */
const isSameDrive = (byHand: Places, automatic: Places): boolean =>
  isSamePlace(byHand.from_label, automatic.from_label) && isSamePlace(byHand.to_label, automatic.to_label);

/** A visit that was booked without an address bears the client's name alone. A place picked by hand has both. */
const isSamePlace = (byHand: string, automatic: string): boolean =>
  `${tidied(byHand)}, `.startsWith(`${tidied(automatic)}, `);

const tidied = (label: string): string => label.trim().toLowerCase().replace(/\s+/g, ' ');

/** Whether an automatic trip of that day is the same drive as the one being added */
export const duplicatesAutoLeg = (
  { date, fromLabel, toLabel }: Pick<TripDraft, 'date' | 'fromLabel' | 'toLabel'>,
  rows: readonly Pick<MileageTrip, 'source' | 'trip_date' | 'from_label' | 'to_label'>[],
): boolean => {
  const places = { from_label: fromLabel, to_label: toLabel };
  return rows.some((row) => row.source === 'auto' && row.trip_date === date && isSameDrive(places, row));
};

const AN_INSTANT = /T\d{2}:/;

type Value = TripRow[(typeof REBUILT_COLUMNS)[number]];

/** The database writes numbers and instants in its own way. */
function isSameValue(a: Value, b: Value): boolean {
  if (a === b) return true;
  if (a == null || b == null) return a == b;
  if (typeof a === 'number' || typeof b === 'number') return Number(a) === Number(b);
  const areInstants = [a, b].every((value) => typeof value === 'string' && AN_INSTANT.test(value));
  return areInstants && Date.parse(String(a)) === Date.parse(String(b));
}

/** Whether a rebuild must leave the trip's values alone. Without `asOf`, its age doesn't matter. */
const isProtectedTrip = (row: MileageTrip, asOf?: string): boolean =>
  row.source !== 'auto' || isTouched(row) || (!!asOf && countsByAge(row, asOf));

/** Somebody has confirmed or edited it. */
const isTouched = ({ confirmed_at, ever_confirmed_at, edited }: MileageTrip): boolean =>
  !!confirmed_at || !!ever_confirmed_at || edited;

const countsByAge = (row: MileageTrip, asOf: string): boolean =>
  countState({ ...row, stale: false }, asOf) === 'counted';

/** A phone has recorded the drive. */
const isRecorderRow = ({ method, miles_recorded }: MileageTrip): boolean =>
  method === 'recorded' || miles_recorded !== null;

const idsOf = (rows: readonly MileageTrip[]): string[] => rows.map(({ id }) => id);

/** Protected trips from or to a job that has left the day. `jobIds` are those of all drivers. */
export const staleTripIds = (
  rows: readonly MileageTrip[],
  jobIds: ReadonlySet<string>,
  asOf: string,
): string[] =>
  idsOf(
    rows.filter((row) => {
      const hasLeft = (kind: string, jobId: string | null) => kind === 'job' && !(jobId && jobIds.has(jobId));
      return (
        mayTurnStale(row) &&
        isProtectedTrip(row, asOf) &&
        (hasLeft(row.from_kind, row.from_job_id) || hasLeft(row.to_kind, row.to_job_id))
      );
    }),
  );

const mayTurnStale = ({ source, stale, kept_at }: MileageTrip): boolean =>
  source === 'auto' && !stale && !kept_at;

/** Protected trips that the plan has replaced by other drives */
export function supersededTripIds(
  rows: readonly MileageTrip[],
  legs: readonly PlannedLeg[],
  asOf: string,
): string[] {
  const isPlanned = plannedIn(legs);
  return idsOf(
    rows.filter(
      (row) =>
        mayTurnStale(row) &&
        !!row.auto_key &&
        !isPlanned(row) &&
        // What a person confirmed or edited stays, unless another job was worked between its two places.
        (isTouched(row) ? leadsAround(row, legs) : countsByAge(row, asOf)),
    ),
  );
}

const plannedIn = (legs: readonly PlannedLeg[]) => {
  const keys = new Set<string | null>(legs.map(({ key }) => key));
  return ({ auto_key }: MileageTrip): boolean => keys.has(auto_key);
};

/** Whether the plan goes from one place of the trip to the other, but by way of others */
function leadsAround(row: MileageTrip, legs: readonly PlannedLeg[]): boolean {
  const from = row.from_kind === 'job' ? row.from_job_id : row.from_kind;
  const to = row.to_kind === 'job' ? row.to_job_id : row.to_kind;
  const departure = legs.findIndex((leg) => leg.from.ref === from);
  return departure !== -1 && legs.slice(departure + 1).some((leg) => leg.to.ref === to);
}

/** Recorded trips that nobody confirmed and the plan no longer has */
export function unplannedRecorderTripIds(
  rows: readonly MileageTrip[],
  legs: readonly PlannedLeg[],
): string[] {
  const isPlanned = plannedIn(legs);
  return idsOf(
    rows.filter(
      (row) => !isProtectedTrip(row) && isRecorderRow(row) && !row.stale && !!row.auto_key && !isPlanned(row),
    ),
  );
}

/** Stale trips that the plan has again */
export function unstaleTripIds(rows: readonly MileageTrip[], legs: readonly PlannedLeg[]): string[] {
  const isPlanned = plannedIn(legs);
  return idsOf(rows.filter((row) => row.source === 'auto' && row.stale && !row.kept_at && isPlanned(row)));
}
