import { mapPointKey, type MapPoint } from './mapPoint';
import type { RoadTable } from './roadTable';
import { haversineKm, type RouteCost } from './route';
import { isPlaced, type MaybePlaced } from './travel';

/** Driving minutes per kilometre as the crow flies, if the road table gives no rate. */
const DEFAULT_MINS_PER_KM = 1.05;
/** With fewer known drives, a table gives no reliable rate. */
const SELF_FIT_MIN_PAIRS = 12;

export const crowKm = haversineKm;
export const coordKey = mapPointKey;

type Drives = Pick<RoadTable, 'durations'>;

/** Driving minutes per kilometre as the crow flies. Null for too few drives, or an implausible rate. */
export function fitMinsPerKm(
  pairs: readonly { crowKm: number; driveMins: number }[],
  minPairs = 40,
): number | null {
  const drives = pairs.filter((pair) => pair.crowKm > 0.05 && pair.driveMins > 0);
  if (drives.length < minPairs) return null;
  const sum = (value: (pair: (typeof pairs)[number]) => number) =>
    drives.reduce((total, pair) => total + value(pair), 0);
  const rate = sum((pair) => pair.crowKm * pair.driveMins) / sum((pair) => pair.crowKm ** 2);
  return rate >= 0.5 && rate <= 6 ? rate : null;
}

export const fitTableMinsPerKm = ({ durations }: Drives, points: readonly MapPoint[]): number | null =>
  fitMinsPerKm(
    points.flatMap((from, i) =>
      points.flatMap((to, j) => {
        const seconds = durations[i]?.[j];
        return i !== j && isDuration(seconds) ? { crowKm: crowKm(from, to), driveMins: seconds / 60 } : [];
      }),
    ),
    SELF_FIT_MIN_PAIRS,
  );

interface RoadCostOptions {
  /** Replaces the rate that the table gives */
  minsPerKm?: number;
  /** Called for each drive that is only estimated. */
  onFallback?: () => void;
}

/** Returns a function for a drive's seconds: from the table, else estimated. */
export function makeRoadCost(
  table: Drives,
  points: readonly MapPoint[],
  { minsPerKm = 0, onFallback }: RoadCostOptions = {},
): RouteCost {
  const rate = minsPerKm > 0 ? minsPerKm : (fitTableMinsPerKm(table, points) ?? DEFAULT_MINS_PER_KM);
  // If several points are at the same place, uses the drives of the first.
  const places = new Map(points.map((point, place) => [coordKey(point), place] as const).reverse());
  return (from, to) => {
    const [start, end] = [places.get(coordKey(from)), places.get(coordKey(to))];
    if (start !== undefined && end !== undefined) {
      if (start === end) return 0;
      const seconds = table.durations[start]?.[end];
      if (Number.isFinite(seconds)) return seconds!;
    }
    onFallback?.();
    return crowKm(from, to) * rate * 60;
  };
}

export const isDuration = (seconds: unknown): seconds is number =>
  Number.isFinite(seconds) && Number(seconds) >= 0;

let remembered = new Map<string, number>();

const driveKey = (from: MapPoint, to: MapPoint) => `${coordKey(from)}>${coordKey(to)}`;

/** Remembers these drives for `cachedRoadSeconds`, and forgets all earlier ones. */
export function rememberRoadTravel(points: readonly MapPoint[], { durations }: Drives): void {
  remembered = new Map(
    points.flatMap((from, i) =>
      points.flatMap((to, j) => {
        const seconds = durations[i]?.[j];
        return isDuration(seconds) ? [[driveKey(from, to), seconds] as const] : [];
      }),
    ),
  );
}

/** The seconds of a drive in the last table; null if it isn't there */
export function cachedRoadSeconds(from?: MaybePlaced | null, to?: MaybePlaced | null): number | null {
  return isPlaced(from) && isPlaced(to) ? (remembered.get(driveKey(from, to)) ?? null) : null;
}
