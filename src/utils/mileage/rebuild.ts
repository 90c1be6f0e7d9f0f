import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import { readReportPages } from '@/tax/loader';
import { legPoints, type RecordedLeg } from './dayPlan';
import {
  keysToWrite,
  planDayWrites,
  staleTripIds,
  supersededTripIds,
  type TripRow,
  tripRow,
  unplannedRecorderTripIds,
  unstaleTripIds,
} from './dayWrites';
import { DAY_JOB_SELECT, type DriverDay, driverDay, driversOf, type PhoneRecord } from './driverDay';
import { readLegEvidenceGaps } from './legEvidence';
import { CALL_MS, canManageMileage } from './member';
import { readStops } from './phoneStops';
import { priceLegs } from './pricing';
import { type MileageContext, type MileageTrip, TRIP_SELECT } from './records';
import {
  fetchMileageLegs,
  type LookupMeta,
  lookupRuns,
  MAX_POINTS,
  metresToMiles,
  packRuns,
  reusableLookupMeta,
  reusableLookups,
} from './roadLegs';
import { businessToday } from './totals';
import { defaultVehicle } from './vehicleData';
import { loadVisits } from './workerVisits';

/** The most days of one rebuild */
export const MAX_REBUILD_DAYS = 14;

export interface RebuildOptions {
  /** Only the signed-in member's own drives, without new road distances. What takes trips away waits for the app. */
  background?: boolean;
  /** Throws when the work must stop. */
  assertCurrent?: () => void;
}

export interface RebuildResult {
  days: number;
  /** Trips added, changed or removed */
  written: number;
  /** Drivers' days that went wrong or were left for later. Above 0 the rebuild is incomplete. */
  failed: number;
}

const trips = () => getClient().from('mileage_trips');

/** Makes the automatic trips of these days those that their jobs ask for. `legs` are this phone's recordings. */
export async function rebuildMileageDays(
  ctx: MileageContext,
  days: readonly string[],
  legs: readonly RecordedLeg[] = [],
  { background = false, assertCurrent = () => {} }: RebuildOptions = {},
): Promise<RebuildResult> {
  assertCurrent();
  const today = businessToday(ctx.tz);
  const dates = [...new Set(days)]
    .filter((day) => isIsoDay(day) && day <= today)
    .sort()
    .slice(-MAX_REBUILD_DAYS);
  const result = { days: 0, written: 0, failed: 0 };
  if (!canManageMileage(ctx) || !ctx.settings || !dates.length) return result;

  const [jobs, stored, phone] = await Promise.all([
    readJobs(ctx, dates),
    readTrips(ctx, dates),
    readPhone(legs),
  ]);
  assertCurrent();
  const dayOfJob = Object.fromEntries(jobs.map(({ id, scheduled_date }) => [id, scheduled_date]));
  const visits = await loadVisits(Object.keys(dayOfJob), background, { dayOfJob, tz: ctx.tz });
  assertCurrent();

  const plans = dates.flatMap((date) => {
    const day = {
      ctx,
      today,
      date,
      jobs: jobs.filter(({ scheduled_date }) => scheduled_date === date),
      trips: stored.filter(({ trip_date }) => trip_date === date),
      visits,
      phone,
    };
    const jobIds = new Set(day.jobs.map(({ id }) => id));
    return driversOf(day)
      .filter((driverId) => !background || driverId === ctx.userId)
      .map((driverId): DayPlan => {
        const plan = driverDay(day, driverId);
        return { ...plan, retired: retiredTrips(plan, jobIds, today) };
      });
  });
  const roads = knownRoads(plans);
  if (!background) await lookUpRoads(plans, roads, today, assertCurrent);

  result.days = dates.length;
  for (const plan of plans) {
    assertCurrent();
    try {
      result.written += await writePlan(ctx, plan, roads, { today, background, assertCurrent });
    } catch {
      result.failed += 1;
    }
  }
  return result;
}

interface DayPlan extends DriverDay {
  /** Trips that no longer count, but stay for somebody to look at */
  retired: MileageTrip[];
}

const readJobs = ({ businessId }: MileageContext, dates: readonly string[]) =>
  readAllPages(
    () =>
      getClient()
        .from('jobs')
        .select(DAY_JOB_SELECT)
        .match({ user_id: businessId, archived: false })
        .in('scheduled_date', dates)
        .order('id'),
    { ms: CALL_MS },
  );

const readTrips = ({ businessId }: MileageContext, dates: readonly string[]) =>
  readReportPages(() =>
    trips()
      .select(TRIP_SELECT)
      .eq('user_id', businessId)
      .in('trip_date', dates)
      .order('trip_date')
      .order('id'),
  );

async function readPhone(legs: readonly RecordedLeg[]): Promise<PhoneRecord> {
  const [stops, gaps] = await Promise.all([readStops().catch(() => null), readLegEvidenceGaps()]);
  return { legs, stops, gaps };
}

function retiredTrips(plan: DriverDay, jobIds: ReadonlySet<string>, today: string): MileageTrip[] {
  const ids = new Set([
    ...staleTripIds(plan.trips, jobIds, today),
    ...supersededTripIds(plan.trips, plan.legs, today),
    // Only the phone that recorded a drive can price it anew.
    ...(plan.holdsRecorder ? [] : unplannedRecorderTripIds(plan.trips, plan.legs)),
  ]);
  return plan.trips.filter(({ id }) => ids.has(id));
}

/** Road distances in miles and their sources, by the drives' keys. These name the day and its driver too. */
interface Roads {
  miles: Record<string, number | null>;
  meta: Record<string, LookupMeta>;
}

const knownRoads = (plans: readonly DriverDay[]): Roads => ({
  miles: Object.assign({}, ...plans.map(({ legs, trips: stored }) => reusableLookups(legs, stored))),
  meta: Object.assign({}, ...plans.map(({ legs, trips: stored }) => reusableLookupMeta(legs, stored))),
});

/** Adds the roads that are still missing, as far as they can be had. */
async function lookUpRoads(
  plans: readonly DriverDay[],
  { miles, meta }: Roads,
  today: string,
  assertCurrent: () => void,
): Promise<void> {
  const runs = plans.flatMap((plan) => {
    const missing = keysToWrite(plan.legs, plan.trips, writeOptions(plan, today)).filter(
      (key) => !(key in miles),
    );
    return lookupRuns(plan.legs, new Set(missing));
  });
  for (const { points, slots } of packRuns(runs, MAX_POINTS)) {
    assertCurrent();
    const answer = await fetchMileageLegs(points);
    for (const { key, leg } of slots) {
      const road = answer?.legs[leg];
      const distance = metresToMiles(road?.metres);
      miles[key] = distance;
      if (!road || distance === null) continue;
      const fetchedAt = road.fetchedAt ?? new Date().toISOString();
      meta[key] = { source: road.provider, fetchedAt, dataDate: road.mapDataDate };
    }
  }
}

const writeOptions = ({ holdsRecorder }: DriverDay, asOf: string) => ({
  keepRecorderRows: !holdsRecorder,
  asOf,
});

/** Returns how many trips were added, changed or removed. */
async function writePlan(
  ctx: MileageContext,
  plan: DayPlan,
  { miles, meta }: Roads,
  { today, background, assertCurrent }: Required<RebuildOptions> & { today: string },
): Promise<number> {
  const { date, driverId, legs, retired } = plan;
  const vehicleId = (plan.isOwner && defaultVehicle(ctx.vehicles)?.id) || null;
  const scope = { businessId: ctx.businessId, driverId, date, vehicleId };
  const rows = priceLegs(legs, date, miles, plan.recorded, meta, plan.stops, plan.evidence).map(
    (leg): TripRow => {
      const row = tripRow(scope, leg);
      // Nothing to compare the recording with, though there must be a road
      const isUnchecked = row.method === 'recorded' && row.miles_lookup === null && !!legPoints(leg);
      return { ...row, missed_fence: row.missed_fence || isUnchecked };
    },
  );
  const current = plan.trips.filter((trip) => !retired.includes(trip));
  const { inserts, updates, deletes } = planDayWrites(rows, current, writeOptions(plan, today));
  if (background && (retired.length || deletes.length)) throw new Error('mileage_rebuild_needs_app');

  const patches = new Map(updates.map(({ id, patch }) => [id, patch]));
  if (!background)
    for (const id of unstaleTripIds(current, legs)) patches.set(id, { ...patches.get(id), stale: false });

  const withIds = (ids: readonly string[]) => current.filter(({ id }) => ids.includes(id));
  const change = async (which: readonly MileageTrip[], fields: Update<'mileage_trips'>) => {
    assertCurrent();
    await dataOf(asRead(trips().update(fields), which), CALL_MS);
  };
  if (retired.length) await change(retired, { stale: true });
  if (inserts.length) {
    assertCurrent();
    // Another device may be adding the same drives.
    const options = { onConflict: 'user_id,auto_key', ignoreDuplicates: true };
    await dataOf(trips().upsert(inserts, options), CALL_MS);
  }
  await Promise.all([...patches].map(([id, patch]) => change(withIds([id]), patch)));
  if (deletes.length) {
    assertCurrent();
    await dataOf(asRead(trips().delete(), withIds(deletes)), CALL_MS);
  }
  return retired.length + inserts.length + patches.size + deletes.length;
}

/**
 * Narrows a write to trips that nobody has changed since they were read: what a person confirms or edits while the
 * rebuild runs stays as it is.
 */
const asRead = <Write extends { in(column: 'id' | 'updated_at', values: readonly string[]): Write }>(
  write: Write,
  which: readonly MileageTrip[],
): Write =>
  write
    .in(
      'id',
      which.map(({ id }) => id),
    )
    .in(
      'updated_at',
      which.map(({ updated_at }) => updated_at),
    );
