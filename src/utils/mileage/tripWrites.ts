import type { MileageContext, MileageTrip, TripDraft } from './records';

export function validTripDraft(_form: TripDraft): boolean {
  throw new Error('not built yet');
}

export function canDeleteTrip(_trip: MileageTrip): boolean {
  throw new Error('not built yet');
}

/** Throws "mileage_duplicate_leg" when an automatic trip of that day is the same drive. */
export async function addManualTrip(_ctx: MileageContext, _form: TripDraft): Promise<void> {
  throw new Error('not built yet');
}

export async function editTrip(_ctx: MileageContext, _trip: MileageTrip, _form: TripDraft): Promise<void> {
  throw new Error('not built yet');
}

export async function approveTrip(_ctx: MileageContext, _trip: MileageTrip): Promise<void> {
  throw new Error('not built yet');
}

export async function deleteManualTrip(_ctx: MileageContext, _trip: MileageTrip): Promise<void> {
  throw new Error('not built yet');
}
