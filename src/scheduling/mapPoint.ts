/** A place on the map, in degrees. */
export interface MapPoint {
  lat: number;
  lng: number;
}

/** Whether the coordinates are possible. Unlike `isPlaced`, it accepts 0, 0. */
export function validMapPoint(point: unknown): point is MapPoint {
  const { lat, lng } = (point ?? {}) as Record<keyof MapPoint, unknown>;
  return isWithin(lat, 90) && isWithin(lng, 180);
}

const isWithin = (degrees: unknown, most: number) => typeof degrees === 'number' && Math.abs(degrees) <= most;

/** The coordinates, rounded to about a metre. */
export const mapPointKey = ({ lat, lng }: MapPoint): string => `${lat.toFixed(5)},${lng.toFixed(5)}`;
