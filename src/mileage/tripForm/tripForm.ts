/*
 * Turns a trip into the text that its form shows, and the form back into a draft to save.
 * `startingTripForm` fills the form, `withPlace` swaps one end while the user edits, and
 * `readTripForm` parses the text into a draft or the key of a message. Drafts and stored trips
 * count in miles, so `distanceText` both fills the form and serves to recognise a distance that
 * nobody has changed.
 */
import { t } from '@/i18n/messages';
import { clampDay } from '@/utils/mileage/dates';
import type { MileageContext, MileageTrip, TripDraft } from '@/utils/mileage/records';
import { round2 } from '@/utils/mileage/roadLegs';
import { combineDateTime, formatTimeOfDay, parseTimeOfDay } from '@/utils/mileage/timeOfDay';
import { businessToday } from '@/utils/mileage/totals';
import { validTripDraft } from '@/utils/mileage/tripWrites';
import { distanceUnit, milesToUnit, readDecimal, unitToMiles } from '@/utils/mileage/units';
import { defaultBusinessVehicle } from '@/utils/mileage/vehicleData';
import { formatDay, formatDistance } from '../format';
import { tripEnd, tripLines } from '../places/tripLabels';
import { EMPTY_PLACE, type TripPlace } from '../places/tripPlace';

/** What a trip's form holds. Distance and time are as typed, the distance in the country's unit. */
export interface TripForm extends Pick<TripDraft, 'date' | 'purpose' | 'classification' | 'vehicleId'> {
  from: TripPlace;
  to: TripPlace;
  distance: string;
  time: string;
}

export function startingTripForm(ctx: MileageContext, trip: MileageTrip | null, viewedDay: string): TripForm {
  if (!trip) {
    return {
      date: clampDay(viewedDay, businessToday(ctx.tz)),
      from: EMPTY_PLACE,
      to: EMPTY_PLACE,
      distance: '',
      time: '',
      purpose: '',
      classification: 'business',
      vehicleId: defaultBusinessVehicle(ctx.vehicles)?.id ?? null,
    };
  }
  // Missing miles give an empty text rather than "0": `useTripForm` takes an empty distance as
  // unknown, so that the road lookup may fill it.
  const miles = readDecimal(trip.miles_counted) ?? 0;
  return {
    date: trip.trip_date,
    from: storedPlace(trip.from_label, trip.from_lat, trip.from_lng),
    to: storedPlace(trip.to_label, trip.to_lat, trip.to_lng),
    distance: miles > 0 ? distanceText(miles, ctx) : '',
    time: trip.source === 'auto' ? '' : formatTimeOfDay(trip.started_at, ctx.tz),
    purpose: trip.purpose,
    classification: trip.classification,
    vehicleId: trip.vehicle_id,
  };
}

/**
 * A point needs both coordinates. They are compared with null because 0 is a valid latitude or
 * longitude. There is no `clientName`, so a stored place can't supply the usual purpose.
 */
const storedPlace = (label: string, lat: number | null, lng: number | null): TripPlace => ({
  label: label || t('mileage.startLocation'),
  point: lat === null || lng === null ? null : { lat, lng },
});

export const distanceText = (miles: number, { country }: Pick<MileageContext, 'country'>): string =>
  String(round2(milesToUnit(miles, distanceUnit(country))));

/** "Thu 10 Apr · Home → Hugo Hill · 20.12 km" */
export const tripText = (trip: MileageTrip, { country }: Pick<MileageContext, 'country'>): string =>
  [formatDay(trip.trip_date, country), tripLines(trip).title, formatDistance(trip.miles_counted, country)]
    .filter(Boolean)
    .join(' · ');

/** The trip that the form describes, or what is wrong with it. `trip` is null for a new trip. */
export function readTripForm(
  form: TripForm,
  { id, ctx, trip }: { id: string; ctx: MileageContext; trip: MileageTrip | null },
): TripDraft | 'mileage.tripTimeBad' | 'mileage.invalidTrip' | 'mileage.invalidTripKm' {
  const { date, from, to, classification, vehicleId } = form;
  const time = parseTimeOfDay(form.time);
  // A blank time is allowed. Only text that can't be read as a time is refused, before the other
  // fields are checked.
  if (form.time.trim() && !time) return 'mileage.tripTimeBad';

  const unit = distanceUnit(ctx.country);
  // Spreading `false` adds nothing, so an automatic trip's draft has no `startedAt` key. Other
  // trips get the key, with null if no time was typed.
  const draft: TripDraft = {
    id,
    date,
    fromLabel: from.label,
    toLabel: to.label,
    fromPoint: from.point,
    toPoint: to.point,
    miles: milesOf(form.distance, ctx, trip),
    purpose: form.purpose.trim() || usualPurpose(form),
    classification,
    vehicleId,
    ...(trip?.source !== 'auto' && { startedAt: time && combineDateTime(date, time, ctx.tz) }),
  };
  // The check sees converted miles, while the message depends on the unit in which the user typed.
  if (validTripDraft(draft)) return draft;
  return unit === 'km' ? 'mileage.invalidTripKm' : 'mileage.invalidTrip';
}

/** An unchanged distance keeps the stored miles. */
function milesOf(distance: string, ctx: MileageContext, trip: MileageTrip | null): number {
  const stored = readDecimal(trip?.miles_counted) ?? 0;
  // Stored miles may be finer than the text: 12.3412 miles show as "19.86" km, which would convert
  // back to 12.34.
  if (stored > 0 && distance === distanceText(stored, ctx)) return stored;
  // Accepts a decimal comma: "12,5" is read as 12.5. An empty distance becomes 0, which
  // `validTripDraft` refuses.
  return round2(unitToMiles(readDecimal(distance.replace(',', '.')) ?? 0, distanceUnit(ctx.country)));
}

function usualPurpose({ from, to }: TripForm): string {
  // The client at the destination comes before the one at the start.
  const name = to.clientName ?? from.clientName;
  return name ? visitTo(name) : t('mileage.purposeDefault');
}

const visitTo = (name: string, service = t('mileage.jobVisit')): string =>
  t('mileage.purposeJob', { service, name });

/**
 * Empties a purpose that the app has written for the client at the former place, so that the trip is saved with its usual
 * one. An automatic trip's purpose names the service too, such as "Lawn mowing for Hugo".
 */
export function withPlace(
  form: TripForm,
  end: 'from' | 'to',
  place: TripPlace,
  isAutomatic: boolean,
): TripForm {
  const former = tripEnd(null, form[end].label).name;
  // With an empty service, only the ending is compared, so any service matches. Otherwise the
  // whole text must match: a typed "Fuel for Hugo" stays.
  const isForFormer = isAutomatic
    ? form.purpose.endsWith(visitTo(former, ''))
    : form.purpose === visitTo(former);
  return { ...form, [end]: place, purpose: isForFormer ? '' : form.purpose };
}
