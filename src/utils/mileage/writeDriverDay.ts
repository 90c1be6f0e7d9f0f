import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { dataOf } from '@/core/net';
import { legPoints } from './dayPlan';
import type { Roads } from './dayRoads';
import { planDayWrites, type TripRow, tripRow, unstaleTripIds } from './dayWrites';
import type { DriverDay } from './driverDay';
import { CALL_MS } from './member';
import { priceLegs } from './pricing';
import type { MileageContext, MileageTrip } from './records';
import { ownersVehicle } from './vehicleData';

export interface RebuildOptions {
  /** Only the signed-in member's own drives, without new road distances. What takes trips away waits for the app. */
  background?: boolean;
  /** Throws when the work must stop. */
  assertCurrent?: () => void;
}

const trips = () => getClient().from('mileage_trips');

/** Returns how many trips were added, changed or removed. */
export async function writeDriverDay(
  ctx: MileageContext,
  day: DriverDay,
  { miles, meta }: Roads,
  { background, assertCurrent }: Required<RebuildOptions>,
): Promise<number> {
  const { date, driverId, legs, retired } = day;
  const vehicleId = (day.isOwner && ownersVehicle(ctx.vehicles)?.id) || null;
  const scope = { businessId: ctx.businessId, driverId, date, vehicleId };
  // Trips keep a vehicle that was removed since, as its owner was told.
  const removed = ctx.allVehicles.filter(({ archived, ownership }) => archived && ownership === 'business');
  const removedVehicleOf = (key: string | null) =>
    removed.find(({ id }) => day.trips.some((trip) => trip.auto_key === key && trip.vehicle_id === id))?.id;
  const rows = priceLegs(legs, date, miles, day.recorded, meta, day.stops, day.evidence).map(
    (leg): TripRow => {
      const row = tripRow(scope, leg);
      // Nothing to compare the recording with, though there must be a road
      const isUnchecked = row.method === 'recorded' && row.miles_lookup === null && !!legPoints(leg);
      return {
        ...row,
        vehicle_id: removedVehicleOf(row.auto_key) ?? vehicleId,
        missed_fence: row.missed_fence || isUnchecked,
      };
    },
  );
  const current = day.trips.filter((trip) => !retired.includes(trip));
  const { inserts, updates, deletes } = planDayWrites(rows, current, day);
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
