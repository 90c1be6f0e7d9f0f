import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import { legPoints } from './dayPlan';
import type { Roads } from './dayRoads';
import { planDayWrites, type TripRow, tripRow, unstaleTripIds } from './dayWrites';
import type { DriverDay } from './driverDay';
import { CALL_MS } from './member';
import { priceLegs } from './countedMiles';
import type { MileageContext, MileageTrip } from './records';
import { defaultBusinessVehicle } from './vehicleData';

export interface RebuildOptions {
  /**
   * Rebuilds only the signed-in member's own drives, without new road distances. A day that would lose trips is left
   * for a rebuild in the open app.
   */
  background?: boolean;
  /** Throws when the work must stop. */
  assertCurrent?: () => void;
}

/**
 * Trips that were added before somebody answered `home_office` keep their `classification`. This doesn't hold for
 * trips from the last moments before the answer, as a rebuild may still have been adding them.
 */
const INSERT_MS = 5000;

const trips = () => getClient().from('mileage_trips');

/** Returns how many trips were added, changed or removed. */
export async function writeDriverDay(
  ctx: MileageContext,
  day: DriverDay,
  { miles, meta }: Roads,
  { background, assertCurrent }: Required<RebuildOptions>,
): Promise<number> {
  const { date, driverId, legs } = day;
  const { gone, retired } = day.unplanned;
  const vehicleId = (day.isOwner && defaultBusinessVehicle(ctx.vehicles)?.id) || null;
  const scope = { businessId: ctx.businessId, driverId, date, vehicleId };
  const ownVehicles = ctx.allVehicles.filter(({ ownership }) => ownership === 'business');
  const answeredAt = Date.parse(ctx.settings?.answered_at ?? '') - INSERT_MS;
  const replaced = [...gone, ...retired];
  /** The vehicle and class that the drive keeps from its earlier trip, even if the settings have changed since */
  const keptOf = (row: TripRow): Partial<TripRow> => {
    const isAlike = ({ from_kind, to_kind, edited }: MileageTrip) =>
      from_kind === row.from_kind && to_kind === row.to_kind && !edited;
    const built = day.trips.find(({ auto_key }) => auto_key === row.auto_key);
    const trip = built ?? replaced.find(isAlike) ?? replaced[0];
    if (!trip) return {};
    const { vehicle_id, classification } = trip;
    return {
      ...(ownVehicles.some(({ id }) => id === vehicle_id) && { vehicle_id }),
      ...(isAlike(trip) && Date.parse(trip.created_at) < answeredAt && { classification }),
    };
  };
  const rows = priceLegs(legs, date, miles, day.recorded, meta, day.stops, day.evidence).map(
    (leg): TripRow => {
      const row = tripRow(scope, leg);
      // No road distance to check the recording against, though both places are known
      const isUnchecked = row.method === 'recorded' && row.miles_lookup === null && !!legPoints(leg);
      return {
        ...row,
        ...keptOf(row),
        missed_fence: row.missed_fence || isUnchecked,
      };
    },
  );
  const { inserts, updates } = planDayWrites(rows, day.trips, day);
  if (background && (retired.length || gone.length)) throw new Error('mileage_rebuild_needs_app');

  const patches = new Map(updates.map(({ id, patch }) => [id, patch]));
  if (!background)
    for (const id of unstaleTripIds(day.trips, legs)) patches.set(id, { ...patches.get(id), stale: false });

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
  const patched = day.trips.filter(({ id }) => patches.has(id));
  await Promise.all(patched.map((trip) => change([trip], patches.get(trip.id)!)));
  if (gone.length) {
    assertCurrent();
    await dataOf(asRead(trips().delete(), gone), CALL_MS);
  }
  return retired.length + inserts.length + patches.size + gone.length;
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
