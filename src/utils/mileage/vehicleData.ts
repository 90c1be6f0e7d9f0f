import type { MileageContext, Vehicle, VehicleDraft } from './records';

export function validVehicleDraft(_form: VehicleDraft): boolean {
  throw new Error('not built yet');
}

/** The one that new trips take */
export const defaultVehicle = (vehicles: readonly Vehicle[]): Vehicle | null =>
  vehicles.find(({ is_default, archived }) => is_default && !archived) ?? null;

export const ownershipMap = (vehicles: readonly Vehicle[]): Record<string, Vehicle['ownership']> =>
  Object.fromEntries(vehicles.map(({ id, ownership }) => [id, ownership]));

/** Also the removed ones. None for crew. */
export async function loadAllVehicles(_ctx: MileageContext): Promise<Vehicle[]> {
  throw new Error('not built yet');
}

/** Adds a vehicle, or changes the given one. */
export async function saveVehicle(
  _ctx: MileageContext,
  _form: VehicleDraft,
  _vehicle?: Vehicle | null,
): Promise<void> {
  throw new Error('not built yet');
}

export async function setDefaultVehicle(_ctx: MileageContext, _vehicleId: string): Promise<void> {
  throw new Error('not built yet');
}

export async function archiveVehicle(_ctx: MileageContext, _vehicleId: string): Promise<void> {
  throw new Error('not built yet');
}
