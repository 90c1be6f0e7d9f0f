import { keysToWrite } from './dayWrites';
import type { DriverDay } from './driverDay';
import {
  fetchMileageLegs,
  type LookupMeta,
  lookupRuns,
  MAX_POINTS,
  metresToMiles,
  packRuns,
  reusableLookupMeta,
  reusableLookups,
} from './roadLegs';

/** Road distances in miles and their sources, by the drives' keys. The keys contain the day and its driver. */
export interface Roads {
  miles: Record<string, number | null>;
  meta: Record<string, LookupMeta>;
}

/** The road distances that the trips already hold */
export const knownRoads = (days: readonly DriverDay[]): Roads => ({
  miles: Object.assign({}, ...days.map(({ legs, trips }) => reusableLookups(legs, trips))),
  meta: Object.assign({}, ...days.map(({ legs, trips }) => reusableLookupMeta(legs, trips))),
});

/** Looks up the road distances that are still missing. Returns whether it asked for any. */
export async function lookUpRoads(
  days: readonly DriverDay[],
  { miles, meta }: Roads,
  assertCurrent: () => void,
): Promise<boolean> {
  const runs = days.flatMap((day) => {
    const missing = keysToWrite(day.legs, day.trips, day).filter((key) => !(key in miles));
    return lookupRuns(day.legs, new Set(missing));
  });
  const batches = packRuns(runs, MAX_POINTS);
  for (const { points, slots } of batches) {
    assertCurrent();
    const answer = await fetchMileageLegs(points);
    for (const { key, leg } of slots) {
      const road = answer?.legs[leg];
      const distance = metresToMiles(road?.metres);
      miles[key] = distance;
      if (!road || distance === null) continue;
      const fetchedAt = road.fetchedAt ?? new Date().toISOString();
      meta[key] = { source: road.provider, fetchedAt, dataDate: road.mapDataDate };
    }
  }
  return batches.length > 0;
}
