import { t } from '@/i18n/messages';
import type { RoadGeometry } from '@/scheduling/roadGeometry';
import { type MapPoint, validMapPoint } from '@/scheduling/mapPoint';
import { lockedTime, type MapItinerary, type MapMarker, ROUTE_BLUE } from './itinerary';

const DONE_GREEN = '#557561';
const BLACK = '#000000';

export type OperatorColors = Readonly<Record<string, string | undefined>>;

export interface StopPin {
  marker: MapMarker;
  /** Null for done stops, and on maps without numbers. */
  number: number | null;
  lockTime: string | null;
  color: string;
  description?: string;
  zIndex: number;
}

/** With `colors`, each member's stops are numbered separately. A marker without a location takes up a number too. */
export function stopPins(
  markers: readonly MapMarker[],
  isNumbered: boolean,
  colors?: OperatorColors,
): StopPin[] {
  const counts = new Map<string, number>();
  function nextNumber({ operatorId }: MapMarker): number {
    const run = (colors && operatorId) || '';
    const number = (counts.get(run) ?? 0) + 1;
    counts.set(run, number);
    return number;
  }
  return markers
    .map((marker) =>
      marker.done ? donePin(marker) : openPin(marker, isNumbered ? nextNumber(marker) : null, colors),
    )
    .filter((pin) => validMapPoint(pin.marker));
}

const donePin = (marker: MapMarker): StopPin => ({
  marker,
  number: null,
  lockTime: null,
  color: DONE_GREEN,
  description: t('runMap.completed'),
  zIndex: 1,
});

function openPin(marker: MapMarker, number: number | null, colors?: OperatorColors): StopPin {
  const lockTime = lockedTime(marker.fixedStartTime);
  const isNext = number === 1;
  const usualColor = isNext ? ROUTE_BLUE : BLACK;
  const color = colors && marker.operatorId ? (colors[marker.operatorId] ?? BLACK) : usualColor;
  const pin = { marker, number, lockTime, color };
  if (lockTime) return { ...pin, description: t('runMap.fixedAt', { time: lockTime }), zIndex: 40 };
  return { ...pin, description: number ? t('runMap.stop', { number }) : undefined, zIndex: isNext ? 30 : 10 };
}

export interface DrawnLeg {
  index: number;
  isLocked: boolean;
  points: MapPoint[];
}

/** Legs that start at a stop with a fixed time come last, so that they are drawn on top of the others. */
export function drawnLegs(itinerary: MapItinerary | null, route: RoadGeometry | null): DrawnLeg[] {
  if (!itinerary || route?.status !== 'ready') return [];
  const legs = route.legs.map((points, index) => ({
    index,
    points,
    isLocked: !!itinerary.lockedLegs[index],
  }));
  return [...legs.filter((leg) => !leg.isLocked), ...legs.filter((leg) => leg.isLocked)];
}

/** What the camera must show: home, every pin, and the box around the roads. */
export function pointsToFrame(
  home: MapPoint | null | undefined,
  markers: readonly MapMarker[],
  legs: readonly DrawnLeg[],
): MapPoint[] {
  const road = legs.flatMap((leg) => leg.points);
  const corner = (pick: typeof Math.min) => ({
    lat: pick(...road.map(({ lat }) => lat)),
    lng: pick(...road.map(({ lng }) => lng)),
  });
  return [home, ...markers, ...(road.length ? [corner(Math.min), corner(Math.max)] : [])].filter(
    validMapPoint,
  );
}
