import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import type { Update } from '@/core/database';
import { changesOf, saveEdit } from '@/core/edits';
import { dataOf } from '@/core/net';
import { addOrChange } from './addOrChange';
import { CALL_MS, canManageMileage, requireManager } from './member';
import { type MileageContext, type Vehicle, VEHICLE_SELECT, type VehicleDraft } from './records';

const LONGEST_NAME = 80;
const LONGEST_PLATE = 20;

const vehicles = () => getClient().from('vehicles');

export function validVehicleDraft({ name, plate, placedInService }: VehicleDraft): boolean {
  const [trimmedName, day] = [name.trim(), placedInService.trim()];
  return (
    trimmedName.length > 0 &&
    trimmedName.length <= LONGEST_NAME &&
    plate.trim().length <= LONGEST_PLATE &&
    (!day || isIsoDay(day))
  );
}

const defaultVehicle = (list: readonly Vehicle[]): Vehicle | null =>
  list.find(({ is_default, archived }) => is_default && !archived) ?? null;

/**
 * The vehicle of the owner's new trips: the default, unless that is a crew member's own car. Such a car would take the
 * owner's drives out of the deduction.
 */
export const defaultBusinessVehicle = (list: readonly Vehicle[]): Vehicle | null => {
  const vehicle = defaultVehicle(list);
  return vehicle?.ownership === 'business' ? vehicle : null;
};

export const ownershipMap = (list: readonly Vehicle[]): Record<string, Vehicle['ownership']> =>
  Object.fromEntries(list.map(({ id, ownership }) => [id, ownership]));

/** Includes removed vehicles, oldest first. None for crew. */
export const loadAllVehicles = async (ctx: Pick<MileageContext, 'businessId' | 'role'>): Promise<Vehicle[]> =>
  canManageMileage(ctx)
    ? dataOf(
        vehicles().select(VEHICLE_SELECT).eq('user_id', ctx.businessId).order('created_at').order('id'),
        CALL_MS,
      )
    : [];

/** Adds a vehicle, or changes the given one. A new vehicle becomes the default if there was none. */
export async function saveVehicle(
  ctx: MileageContext,
  form: VehicleDraft,
  vehicle?: Vehicle | null,
): Promise<void> {
  requireManager(ctx, validVehicleDraft(form));
  const { businessId: user_id } = ctx;
  const columns = {
    name: form.name.trim(),
    plate: form.plate.trim() || null,
    placed_in_service: form.placedInService.trim() || null,
    ownership: form.ownership,
  };
  if (vehicle) {
    const edit = { loaded: vehicle, changes: changesOf(columns, vehicle), ms: CALL_MS };
    await saveEdit('vehicles', { id: vehicle.id, user_id }, edit);
    return;
  }
  const is_default = !defaultVehicle(ctx.vehicles);
  await addOrChange(
    () => dataOf(vehicles().insert({ id: form.id, user_id, is_default, ...columns }), CALL_MS),
    () => changeVehicle(ctx, form.id, columns),
  );
}

/** Makes a vehicle the only default. If the second request fails, there is none. */
export async function setDefaultVehicle(ctx: MileageContext, vehicleId: string): Promise<void> {
  requireManager(ctx);
  const others = vehicles()
    .update({ is_default: false })
    .match({ user_id: ctx.businessId, is_default: true });
  await dataOf(others.neq('id', vehicleId), CALL_MS);
  await changeVehicle(ctx, vehicleId, { is_default: true });
}

/** The vehicle's trips keep it. No other vehicle becomes the default. */
export async function archiveVehicle(ctx: MileageContext, vehicleId: string): Promise<void> {
  requireManager(ctx);
  await changeVehicle(ctx, vehicleId, { archived: true, is_default: false });
}

async function changeVehicle(ctx: MileageContext, id: string, columns: Update<'vehicles'>): Promise<void> {
  const own = vehicles().update(columns).match({ id, user_id: ctx.businessId });
  await dataOf(own.select('id').single(), CALL_MS);
}
