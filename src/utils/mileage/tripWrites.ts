import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import { changesOf, saveEdit } from '@/core/edits';
import { dataOf } from '@/core/net';
import { addOrChange } from './addOrChange';
import { CALL_MS, requireManager } from './member';
import { duplicatesAutoLeg, shortened } from './dayWrites';
import type { MileageContext, MileageTrip, TripDraft } from './records';
import { round2 } from './roadLegs';
import { businessToday, countState } from './totals';
import { readDecimal } from './units';

const LONGEST_TRIP_MILES = 2000;

const trips = () => getClient().from('mileage_trips');

export const validTripDraft = ({ date, fromLabel, toLabel, purpose, miles }: TripDraft): boolean =>
  isIsoDay(date) &&
  [fromLabel, toLabel, purpose].every((text) => text.trim()) &&
  miles > 0 &&
  miles <= LONGEST_TRIP_MILES;

/**
 * A trip added by hand can be deleted until somebody confirms or edits it. An automatic trip can be deleted once the
 * plan of its day no longer has it, even if somebody has kept it since.
 */
export const canDeleteTrip = (trip: MileageTrip): boolean =>
  trip.source === 'auto'
    ? trip.stale || !!trip.kept_at
    : !trip.confirmed_at &&
      !trip.ever_confirmed_at &&
      !trip.edited &&
      !(Array.isArray(trip.edit_history) && trip.edit_history.length);

/** The columns that the form sets for every trip */
const columnsOf = (form: TripDraft) => ({
  from_label: shortened(form.fromLabel.trim()),
  to_label: shortened(form.toLabel.trim()),
  purpose: shortened(form.purpose.trim()),
  classification: form.classification,
  vehicle_id: form.vehicleId,
  miles_counted: round2(form.miles),
});

/** Throws "mileage_duplicate_leg" when an automatic trip of that day is the same drive. */
export async function addManualTrip(ctx: MileageContext, form: TripDraft): Promise<void> {
  requireManager(ctx, validTripDraft(form));
  await refuseAutomaticDrive(ctx, form);
  const { businessId } = ctx;
  const trip = {
    ...columnsOf(form),
    user_id: businessId,
    driver_id: businessId,
    trip_date: form.date,
    source: 'manual' as const,
    method: 'manual' as const,
    lookup_source: 'manual',
    from_kind: 'custom',
    to_kind: 'custom',
    from_lat: form.fromPoint?.lat ?? null,
    from_lng: form.fromPoint?.lng ?? null,
    to_lat: form.toPoint?.lat ?? null,
    to_lng: form.toPoint?.lng ?? null,
    started_at: form.startedAt ?? null,
  };
  const own = { id: form.id, user_id: businessId, source: 'manual' };
  await addOrChange(
    () => dataOf(trips().insert({ id: form.id, ...trip }), CALL_MS),
    () => dataOf(trips().update(trip).match(own).select('id').single(), CALL_MS),
  );
}

/** Checks only the owner's trips: a crew member may have driven the same way. */
async function refuseAutomaticDrive({ businessId }: MileageContext, form: TripDraft): Promise<void> {
  const automatic = await dataOf(
    trips()
      .select('trip_date, source, from_label, to_label')
      .match({ user_id: businessId, driver_id: businessId, trip_date: form.date, source: 'auto' }),
    CALL_MS,
  );
  if (duplicatesAutoLeg(form, automatic)) throw new Error('mileage_duplicate_leg');
}

/**
 * Saves the user's changes to a trip. If others have also changed the drive, the user chooses between the two versions,
 * which `show` describes. Returns false if the user goes back to the form. Throws if the trip is gone, and
 * "mileage_duplicate_leg" if a trip added by hand becomes the same drive as an automatic one.
 */
export async function editTrip(
  ctx: MileageContext,
  trip: MileageTrip,
  form: TripDraft,
  show: (trip: MileageTrip) => string,
): Promise<boolean> {
  requireManager(ctx, validTripDraft(form));
  const isManual = trip.source === 'manual';
  const columns = columnsOf(form);
  const drive = { trip_date: form.date, from_label: columns.from_label, to_label: columns.to_label };
  if (isManual && Object.keys(changesOf(drive, trip)).length) await refuseAutomaticDrive(ctx, form);
  const now = new Date().toISOString();
  const changes = {
    ...changesOf(
      {
        ...columns,
        ...pointColumns(trip, form, 'from'),
        ...pointColumns(trip, form, 'to'),
        ...(isManual && { trip_date: form.date }),
        ...(isManual && form.startedAt !== undefined && { started_at: form.startedAt }),
        ...(readDecimal(trip.miles_counted) !== columns.miles_counted && { method: 'manual' as const }),
      },
      trip,
    ),
    // Editing a trip that was held back also confirms it, as the user has looked at it.
    confirmed_at: countState(trip, businessToday(ctx.tz)) === 'held' ? now : null,
    ...(trip.stale && { kept_at: now }),
    stale: false,
    edited: true,
  };
  // If somebody else has also changed one of the columns below, the user chooses which version to keep. The day and the
  // time are only listed for a trip that was added by hand, as only its form can change them.
  const together = [
    { columns: isManual ? [...WAY, 'trip_date' as const, 'started_at' as const] : WAY, show },
  ];
  const own = { id: trip.id, user_id: ctx.businessId };
  return (await saveEdit('mileage_trips', own, { loaded: trip, changes, together, ms: CALL_MS })) !== null;
}

const WAY = [
  'from_label',
  'from_lat',
  'from_lng',
  'to_label',
  'to_lat',
  'to_lng',
  'miles_counted',
  'method',
] satisfies (keyof MileageTrip)[];

/** A place that was only typed has no position. */
function pointColumns(trip: MileageTrip, form: TripDraft, side: 'from' | 'to') {
  const point = form[`${side}Point`];
  if (!point && form[`${side}Label`].trim() === trip[`${side}_label`].trim()) return {};
  const { lat, lng } = point ?? { lat: null, lng: null };
  return side === 'from' ? { from_lat: lat, from_lng: lng } : { to_lat: lat, to_lng: lng };
}

/** Confirms a trip, so that it counts. Throws if the trip is gone. */
export async function approveTrip(ctx: MileageContext, trip: MileageTrip): Promise<void> {
  const { stale, classification, miles_counted } = trip;
  requireManager(ctx, !stale && classification === 'business' && readDecimal(miles_counted) !== null);
  const own = { id: trip.id, user_id: ctx.businessId };
  const approved = await dataOf(
    trips()
      .update({ confirmed_at: new Date().toISOString() })
      .match(own)
      .is('confirmed_at', null)
      .select('id'),
    CALL_MS,
  );
  if (approved.length) return;
  const stored = await dataOf(trips().select('confirmed_at').match(own).maybeSingle(), CALL_MS);
  if (!stored?.confirmed_at) throw new Error('mileage_trip_gone');
}

/** Throws if a trip added by hand has been confirmed or edited meanwhile. */
export async function deleteTrip(ctx: MileageContext, trip: MileageTrip): Promise<void> {
  requireManager(ctx, canDeleteTrip(trip));
  const own = { id: trip.id, user_id: ctx.businessId };
  const deleted = await dataOf(trips().delete().match(own).select('id'), CALL_MS);
  if (deleted.length) return;
  if ((await dataOf(trips().select('id').match(own), CALL_MS)).length) throw new Error('mileage_trip_kept');
}
