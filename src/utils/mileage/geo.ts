import type { Fix } from '@/platform/backgroundLocation/types';
import { validMapPoint, type MapPoint } from '@/scheduling/mapPoint';
import { haversineM } from '@/scheduling/route';
import { RECORDER_RULES } from './recorderRules';

export interface LocationFix extends MapPoint {
  /** In metres. A fix without it can't be used. */
  accuracy?: number | null;
  /** In milliseconds */
  timestamp: number;
}

export const toLocationFix = ({ latitude, longitude, accuracy, timestamp }: Fix): LocationFix => ({
  lat: latitude,
  lng: longitude,
  accuracy,
  timestamp,
});

export const pathMetres = (points: readonly MapPoint[]): number =>
  points.slice(1).reduce((metres, point, index) => metres + haversineM(points[index]!, point), 0);

/** The fixes that show a drive, oldest first. `previous` is the last fix of the drive so far. */
export function filterFixes(raw: readonly LocationFix[], previous: LocationFix | null): LocationFix[] {
  const kept: LocationFix[] = [];
  const valid = raw.filter((fix) => validMapPoint(fix) && Number.isFinite(fix.timestamp));
  for (const fix of valid.sort((a, b) => a.timestamp - b.timestamp)) {
    if (isAccurate(fix) && isFurther(fix, kept.at(-1) ?? previous)) kept.push(fix);
  }
  return kept;
}

/** The newest accurate fix, even if it is too close to the last to be kept */
export function latestGoodFix(fixes: readonly LocationFix[]): MapPoint | null {
  const good = fixes.filter(
    (fix) => [fix.lat, fix.lng, fix.timestamp].every(Number.isFinite) && isAccurate(fix),
  );
  const latest = good.sort((a, b) => b.timestamp - a.timestamp)[0];
  return latest ? { lat: latest.lat, lng: latest.lng } : null;
}

const isAccurate = ({ accuracy }: LocationFix): boolean =>
  typeof accuracy === 'number' && accuracy <= RECORDER_RULES.maxAccuracyM;

function isFurther(fix: LocationFix, last: LocationFix | null): boolean {
  if (!last) return true;
  const seconds = (fix.timestamp - last.timestamp) / 1000;
  const metres = haversineM(last, fix);
  return seconds > 0 && metres >= RECORDER_RULES.jitterM && metres / seconds <= RECORDER_RULES.maxSpeedMps;
}
