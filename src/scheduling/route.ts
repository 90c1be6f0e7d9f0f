import { compareTexts } from '@/core/compareTexts';
import type { MapPoint } from './mapPoint';
import { leastBy } from './leastBy';
import { EXACT_MAX_STOPS, pathCost, solvePath, type CostMatrix } from './solver';

/** If a round trip and its reverse differ by no more than this share, `direction` chooses between them. */
const ROUND_TRIP_TIE = 0.01;
/** `orderRoute` leaves its first draft as it is if more stops than this lie between the first and the last. */
const TWO_OPT_MAX_MIDDLE = 60;

const EARTH_DIAMETER_KM = 12_742;
const UNUSABLE_LEG = 1_000_000_000;
const MARGIN = 1e-9;
const MOST_PASSES = 60;

export interface Stop extends MapPoint {
  id: string;
}

/** What it costs to drive from one point to another, in any unit. The way back may cost something else. */
export type RouteCost = (from: MapPoint, to: MapPoint) => number;

/** Whether a run begins far from home and works its way back, or the other way round. */
export type RouteDirection = 'farthest' | 'nearest';

interface RouteOptions {
  cost?: RouteCost;
  direction?: RouteDirection;
}

/** As the crow flies. */
export function haversineKm(a: MapPoint, b: MapPoint): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const h =
    Math.sin(radians(b.lat - a.lat) / 2) ** 2 +
    Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * Math.sin(radians(b.lng - a.lng) / 2) ** 2;
  return EARTH_DIAMETER_KM * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h));
}

export const haversineM = (a: MapPoint, b: MapPoint): number => haversineKm(a, b) * 1000;

export function orderRoundTrip(
  stops: readonly Stop[],
  home: MapPoint,
  {
    cost = haversineKm,
    direction = 'farthest',
    tieTolerance = ROUND_TRIP_TIE,
    exactMaxStops = EXACT_MAX_STOPS,
  }: RouteOptions & { tieTolerance?: number; exactMaxStops?: number } = {},
): { ids: string[]; polished: boolean; exact: boolean; cost: number } {
  if (!stops.length) return { ids: [], polished: true, exact: true, cost: 0 };
  const points = [home, ...inIdOrder(stops), home];
  const matrix = costMatrix(points, cost);
  const { order, polished, exact } = solvePath(matrix, exactMaxStops);

  const reverse = [...order].reverse();
  const [there, back] = [pathCost(matrix, order), pathCost(matrix, reverse)];
  let isReversed = back < there;
  const isTie = Math.max(there, back) <= Math.min(there, back) * (1 + tieTolerance) + MARGIN;
  if (order.length > 1 && isTie) {
    const lead = farEndLead(order.map((stop) => haversineKm(home, points[stop]!)));
    isReversed = lead !== 0 && lead > 0 !== (direction === 'farthest');
  }
  return {
    ids: idsOf(points, isReversed ? reverse : order),
    polished,
    exact,
    cost: isReversed ? back : there,
  };
}

/** Above 0 if the stops far from home come first, below 0 if they come last, 0 if neither. */
function farEndLead(distances: number[]): number {
  const ends = distances[0]! - distances.at(-1)!;
  if (Math.abs(ends) >= MARGIN) return ends;
  const centre = (distances.length - 1) / 2;
  const whole = distances.reduce((sum, distance, place) => sum + distance * (centre - place), 0);
  return Math.abs(whole) >= MARGIN ? whole : 0;
}

/** The order of a stretch between two fixed points, such as two visits with a set time. */
export function orderRouteSegment(
  stops: readonly Stop[],
  from: MapPoint,
  to: MapPoint,
  { cost = haversineKm }: Pick<RouteOptions, 'cost'> = {},
): { ids: string[]; polished: boolean } {
  const points = [from, ...inIdOrder(stops), to];
  const { order, polished } = solvePath(costMatrix(points, cost));
  return { ids: idsOf(points, order), polished };
}

/** Orders few stops quickly. The first and the last stop are chosen by their distance from the start. */
export function orderRoute(
  stops: readonly Stop[],
  start: MapPoint,
  { cost = haversineKm, direction = 'farthest' }: RouteOptions = {},
): { ids: string[]; polished: boolean } {
  if (stops.length < 2) return { ids: stops.map(({ id }) => id), polished: true };
  const points = [start, ...stops];
  const matrix = costMatrix(points, cost);
  const leg = (from: number, to: number) => matrix.costs[from * matrix.size + to]!;
  const left = stops.map((_, index) => index + 1);
  const take = (stop: number) => left.splice(left.indexOf(stop), 1)[0]!;

  const nearest = leastBy(left, (stop) => leg(0, stop));
  const farthest = leastBy(left, (stop) => -leg(0, stop));
  const first = take(direction === 'nearest' ? nearest : farthest);
  const last = take(
    nearest === farthest
      ? leastBy(left, (stop) => -leg(first, stop))
      : direction === 'nearest'
        ? farthest
        : nearest,
  );

  let order = [first];
  while (left.length) order.push(take(leastBy(left, (stop) => leg(order.at(-1)!, stop))));
  order.push(last);
  const polished = order.length - 2 <= TWO_OPT_MAX_MIDDLE;
  if (polished) order = untangled(order, leg);
  return { ids: idsOf(points, order), polished };
}

/** Reverses stretches if that makes the whole way cheaper. The first and the last stop keep their places. */
function untangled(order: number[], leg: (from: number, to: number) => number): number[] {
  const price = (stops: number[]) =>
    stops.slice(1).reduce((sum, stop, index) => sum + leg(stops[index]!, stop), 0);
  let best = order;
  let bestPrice = price(best);
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    const before = best;
    for (let first = 1; first < order.length - 2; first++) {
      for (let last = first + 1; last < order.length - 1; last++) {
        const stretch = best.slice(first, last + 1).reverse();
        const candidate = [...best.slice(0, first), ...stretch, ...best.slice(last + 1)];
        const candidatePrice = price(candidate);
        if (candidatePrice < bestPrice - MARGIN) [best, bestPrice] = [candidate, candidatePrice];
      }
    }
    if (best === before) break;
  }
  return best;
}

const idsOf = (points: readonly MapPoint[], order: readonly number[]): string[] =>
  order.map((index) => (points[index] as Stop).id);

/** Makes a route independent of the order in which its stops are given. */
export const inIdOrder = <Item extends { id: string }>(stops: readonly Item[]): Item[] =>
  [...stops].sort((a, b) => compareTexts(a.id, b.id));

export function costMatrix<Point>(
  points: readonly Point[],
  cost: (from: Point, to: Point) => number,
): CostMatrix {
  const size = points.length;
  const costs = new Float64Array(size * size);
  points.forEach((from, i) =>
    points.forEach((to, j) => {
      if (i === j) return;
      const price = cost(from, to);
      costs[i * size + j] = price >= 0 && price < Infinity ? price : UNUSABLE_LEG;
    }),
  );
  return { size, costs };
}
