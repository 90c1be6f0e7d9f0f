import { z } from 'zod';
import { mayBeOnline } from '@/core/connection';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { messageOf, replyOf } from '@/core/net';
import { type MapPoint, mapPointKey } from '@/scheduling/mapPoint';
import { legPoints, type PlannedLeg } from './dayPlan';
import type { MileageTrip } from './records';
import { readDecimal, toHundredths, unitToMiles } from './units';

// Finds the road distances of drives. Those that are stored with the day's trips are used again. The server is asked
// for the others, with as many drives in one request as it accepts.

/** Providers whose distances may be kept */
const STORABLE_LOOKUP_SOURCES = ['geoapify', 'ors'] as const;

/** The most points that the server takes in one request */
export const MAX_POINTS = 50;

const ANSWER_MS = 20_000;

/** Where a road distance comes from */
export interface LookupMeta {
  source: string | null;
  fetchedAt: string | null;
  /** The date of the map data */
  dataDate: string | null;
}

/**
 * The stored road distances that are still valid, in miles by the leg's key. `rows` are the driver's trips of the day.
 */
export const reusableLookups = (
  legs: readonly PlannedLeg[],
  rows: readonly MileageTrip[],
): Record<string, number> =>
  Object.fromEntries(storedLookups(legs, rows).map(({ key, miles }) => [key, miles]));

/** Where the distances of `reusableLookups` come from */
export const reusableLookupMeta = (
  legs: readonly PlannedLeg[],
  rows: readonly MileageTrip[],
): Record<string, LookupMeta> =>
  Object.fromEntries(
    storedLookups(legs, rows).map(({ key, row }) => [
      key,
      { source: row.lookup_source, fetchedAt: row.lookup_fetched_at, dataDate: row.lookup_data_date },
    ]),
  );

function storedLookups(legs: readonly PlannedLeg[], rows: readonly MileageTrip[]) {
  const rowByKey = new Map(rows.map((row) => [row.auto_key, row]));
  return legs.flatMap((leg) => {
    const row = rowByKey.get(leg.key);
    const miles = readDecimal(row?.miles_lookup);
    const isStorable = STORABLE_LOOKUP_SOURCES.some((source) => source === row?.lookup_source);
    if (!row || miles === null || !isStorable) return [];
    const isSameDrive =
      isSamePlace(leg.from.point, row.from_lat, row.from_lng) &&
      isSamePlace(leg.to.point, row.to_lat, row.to_lng);
    return isSameDrive ? [{ key: leg.key, row, miles }] : [];
  });
}

const isSamePlace = (point: MapPoint | null, lat: number | null, lng: number | null): boolean =>
  !!point && lat !== null && lng !== null && mapPointKey(point) === mapPointKey({ lat, lng });

/** Consecutive drives. There is one point more than keys. */
export interface LookupRun {
  keys: string[];
  points: MapPoint[];
}

/** Groups the drives with these `keys` into runs. Leaves out drives from or to an unknown place. */
export function lookupRuns(legs: readonly PlannedLeg[], keys: ReadonlySet<string>): LookupRun[] {
  const runs: LookupRun[] = [];
  let run: LookupRun | null = null;
  let reached = '';
  for (const leg of legs) {
    const ends = keys.has(leg.key) ? legPoints(leg) : null;
    if (!ends) {
      run = null;
      continue;
    }
    if (!run || reached !== leg.from.ref) {
      run = { keys: [], points: [ends[0]] };
      runs.push(run);
    }
    run.keys.push(leg.key);
    run.points.push(ends[1]);
    reached = leg.to.ref;
  }
  return runs;
}

/** One request */
interface LookupBatch {
  points: MapPoint[];
  /** Each drive leads from `points[leg]` to the next point. `run` is the index of its run. */
  slots: { run: number; key: string; leg: number }[];
}

/** Puts the runs into requests with at most `limit` points, which must be at least 2. */
export function packRuns(runs: readonly LookupRun[], limit: number): LookupBatch[] {
  const batches: LookupBatch[] = [];
  let batch: LookupBatch = { points: [], slots: [] };
  for (const [run, { keys, points }] of runs.entries()) {
    let packed = 0;
    while (packed < keys.length) {
      const first = batch.points.length;
      const room = limit - first - 1;
      if (room < 1) {
        batches.push(batch);
        batch = { points: [], slots: [] };
        continue;
      }
      const taken = keys.slice(packed, packed + room);
      batch.points.push(...points.slice(packed, packed + taken.length + 1));
      batch.slots.push(...taken.map((key, index) => ({ run, key, leg: first + index })));
      packed += taken.length;
    }
  }
  return batch.slots.length ? [...batches, batch] : batches;
}

/** The road from one point to the next. All null when it isn't known. */
interface RoadLeg {
  metres: number | null;
  provider: (typeof STORABLE_LOOKUP_SOURCES)[number] | null;
  mapDataDate: string | null;
  fetchedAt: string | null;
}

export interface RoadLegs {
  legs: RoadLeg[];
  /** What the provider asks to be credited with */
  attribution: string | null;
}

const text = z.string().min(1).nullable().catch(null);

const Leg = z
  .object({
    metres: z.number().nonnegative(),
    provider: z.enum(STORABLE_LOOKUP_SOURCES),
    map_data_date: text,
    fetched_at: text,
  })
  .transform(({ metres, provider, map_data_date, fetched_at }): RoadLeg => ({
    metres,
    provider,
    mapDataDate: map_data_date,
    fetchedAt: fetched_at,
  }))
  .catch({ metres: null, provider: null, mapDataDate: null, fetchedAt: null });

const Answer = z.object({ success: z.literal(true), legs: z.array(Leg), attribution: text });

/** The roads from each point to the next; null when they can't be had */
export async function fetchMileageLegs(points: readonly MapPoint[]): Promise<RoadLegs | null> {
  if (points.length < 2 || points.length > MAX_POINTS || !(await mayBeOnline())) return null;
  try {
    const body = { points: points.map(({ lat, lng }) => ({ lat, lng })) };
    const reply = await replyOf(getClient().functions.invoke('mileage-distances', { body }), ANSWER_MS);
    const { data } = Answer.safeParse(typeof reply === 'string' ? JSON.parse(reply) : reply);
    return data?.legs.length === points.length - 1
      ? { legs: data.legs, attribution: data.attribution }
      : null;
  } catch (error) {
    logger.logEvent('mileage_legs_failed', { points: points.length, error: messageOf(error).slice(0, 120) });
    return null;
  }
}

/** Rounded to hundredths. Null for an invalid distance */
export const metresToMiles = (metres: unknown): number | null =>
  typeof metres === 'number' && Number.isFinite(metres) && metres >= 0
    ? round2(unitToMiles(metres / 1000, 'km'))
    : null;

export const round2 = (distance: number): number => toHundredths(distance) / 100;
