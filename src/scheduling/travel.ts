import type { MapPoint } from './mapPoint';
import { haversineKm } from './route';
import { getCachedWeights } from './weights';

/** Places closer than this are one address. */
export const SAME_ADDRESS_KM = 0.05;

/** Something whose coordinates may be unknown, such as a job or a home. */
export interface MaybePlaced {
  lat?: number | null;
  lng?: number | null;
}
type Degrees = MaybePlaced['lat'];

/** An address that couldn't be placed may be stored as 0, 0. */
const hasValidCoord = (lat: unknown, lng: unknown): boolean =>
  Number.isFinite(lat) && Number.isFinite(lng) && !(lat === 0 && lng === 0);

export const isPlaced = <Place extends MaybePlaced>(place?: Place | null): place is Place & MapPoint =>
  hasValidCoord(place?.lat, place?.lng);

/** As the crow flies; null when either place isn't known. */
export function getDistanceKm(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees): number | null {
  const from = { lat: lat1, lng: lng1 };
  const to = { lat: lat2, lng: lng2 };
  return isPlaced(from) && isPlaced(to) ? haversineKm(from, to) : null;
}

/** How long a drive takes, from its distance as the crow flies. */
export function estimateTravelMinutes(km: number): number {
  const { t, p } = getCachedWeights();
  return Math.ceil(km * t) + p;
}

interface TravelEstimate {
  mins: number;
  /** One of the places isn't known. */
  isFallback: boolean;
}

export function getTravel(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees): TravelEstimate {
  const km = getDistanceKm(lat1, lng1, lat2, lng2);
  return km === null
    ? { mins: getCachedWeights().f, isFallback: true }
    : { mins: estimateTravelMinutes(km), isFallback: false };
}
