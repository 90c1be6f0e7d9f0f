// The mileage log holds distances in miles and rates in cents per mile, in every country. Kilometres are for display,
// typing and exports. Readings of an odometer are never converted.

const KM_PER_MILE = 1.609344;

export type DistanceUnit = 'mi' | 'km';

export const distanceUnit = (country?: string | null): DistanceUnit =>
  country?.trim().toUpperCase() === 'US' ? 'mi' : 'km';

export const usesKm = (country?: string | null): boolean => distanceUnit(country) === 'km';

export const milesToUnit = (miles: number, unit: DistanceUnit): number =>
  unit === 'km' ? miles * KM_PER_MILE : miles;

export const unitToMiles = (distance: number, unit: DistanceUnit): number =>
  unit === 'km' ? distance / KM_PER_MILE : distance;

/** Cents per mile as cents per unit */
export const rateInUnit = (cents: number, unit: DistanceUnit): number =>
  unit === 'km' ? Math.round((cents / KM_PER_MILE) * 10) / 10 : cents;

/** A distance in hundredths, in which sums stay exact */
export const toHundredths = (distance: number): number => Math.round(distance * 100);

export function readDecimal(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : null;
}
