import { wasSkipped } from '@/jobs/status';
import type { MapPoint } from '../mapPoint';
import { costMatrix, haversineKm, type RouteCost, type RouteDirection } from '../route';
import { isPlaced, type MaybePlaced } from '../travel';
import { peopleOf } from './orderChecks';
import type { SharedRouteResult, SharedRouteRow } from './types';

const MARGIN = 1e-7;
const LONGEST_MOVED_STRETCH = 3;

interface SearchOptions {
  /** Where everyone's round trip starts and ends */
  home: MapPoint;
  cost?: RouteCost;
  direction?: RouteDirection;
  /** Only these jobs change places, and only among themselves. */
  movableIds: Iterable<string>;
  /** Jobs that can't be overtaken: what comes after them in a person's run stays after them. */
  priorityIds?: Iterable<string>;
  /** Called for each order that would be the best so far */
  feasible: (ids: string[]) => boolean;
  /** Orders to try first */
  candidates?: readonly (readonly string[])[];
  /** The `Date.now()` at which the search ends */
  deadlineMs?: number;
  maxEvaluations?: number;
}

/**
 * Shortens the drives of a day on which people help each other. Their routes share jobs, so they can't be ordered one
 * by one. Nobody's route becomes longer.
 */
export function orderSharedRoutes(
  rows: readonly SharedRouteRow[],
  options: SearchOptions,
): SharedRouteResult {
  const { feasible, candidates = [], deadlineMs = Infinity, maxEvaluations = 100_000 } = options;
  // An order lists the rows by their index.
  const given = rows.map((_, row) => row);
  const idsOf = (order: readonly number[]) => order.map((row) => rows[row]!.id);
  const routes = routesOf(rows);
  const measure = measureOf(rows, routes, options);
  const movable = new Set(options.movableIds);
  const places = given.filter((row) => movable.has(rows[row]!.id) && isPlaced(rows[row]));
  const priority = new Set(options.priorityIds);
  const pairs = given
    .filter((row) => priority.has(rows[row]!.id))
    .flatMap((first) =>
      given
        .slice(first + 1)
        .filter((later) => routes[later]!.some((person) => routes[first]!.includes(person)))
        .map((later) => [first, later] as const),
    );

  const before = measure(given);
  let best = { order: given, ...before };
  let evaluations = 0;
  let isLate = false;
  const isOver = () => evaluations >= maxEvaluations || (isLate ||= Date.now() >= deadlineMs);

  function consider(order: number[]): void {
    evaluations++;
    if (pairs.some(([first, later]) => order.indexOf(first) > order.indexOf(later))) return;
    const { lengths, total, tie } = measure(order);
    if (lengths.some((length, person) => length > before.lengths[person]! + MARGIN)) return;
    const gain = best.total - total;
    const isBetter = gain > MARGIN || (gain >= -MARGIN && tie < best.tie - MARGIN);
    if (isBetter && feasible(idsOf(order))) best = { order, lengths, total, tie };
  }

  const isRearrangement = (order: readonly number[]) =>
    order.length === rows.length &&
    new Set(order).size === rows.length &&
    order.every((row, place) => row === place || (row >= 0 && places.includes(place)));
  for (const ids of candidates) {
    if (isOver()) break;
    const order = ids.map((id) => rows.findIndex((row) => row.id === id));
    if (isRearrangement(order)) consider(order);
    else evaluations++;
  }

  let start: typeof best | undefined;
  while (start !== best && !isOver()) {
    start = best;
    const { order } = start;
    for (const next of rearranged(places.map((place) => order[place]!))) {
      if (isOver()) break;
      const changed = [...order];
      places.forEach((place, index) => (changed[place] = next[index]!));
      consider(changed);
    }
  }
  return {
    ids: idsOf(best.order),
    evaluations,
    exhausted: isLate || evaluations >= maxEvaluations,
    before: before.lengths,
    after: best.lengths,
  };
}

/** For each row, the indexes of the people on whose routes it lies */
function routesOf(rows: readonly SharedRouteRow[]): number[][] {
  const people = [...new Set(rows.flatMap(peopleOf))].sort();
  return rows.map((row) =>
    wasSkipped(row) ? [] : [...new Set(peopleOf(row))].map((person) => people.indexOf(person)),
  );
}

interface Measure {
  /** Each person's round trip */
  lengths: number[];
  total: number;
  /** Decides between orders with the same total: the lowest value suits the direction best. */
  tie: number;
}

function measureOf(
  rows: readonly SharedRouteRow[],
  routes: readonly (readonly number[])[],
  { home, cost = haversineKm, direction }: Pick<SearchOptions, 'home' | 'cost' | 'direction'>,
): (order: readonly number[]) => Measure {
  const { size, costs } = costMatrix<MaybePlaced>([...rows, home], (from, to) =>
    isPlaced(from) && isPlaced(to) ? cost(from, to) : Infinity,
  );
  const atHome = rows.length;
  const leg = (from: number, to: number) => costs[from * size + to]!;
  const people = new Set(rows.flatMap(peopleOf)).size;

  return (order) => {
    const lengths = Array<number>(people).fill(0);
    const last = Array<number>(people).fill(atHome);
    let tie = 0;
    for (const row of order) {
      for (const person of routes[row]!) {
        if (last[person] === atHome) tie += leg(atHome, row);
        lengths[person]! += leg(last[person]!, row);
        last[person] = row;
      }
    }
    let total = 0;
    last.forEach((row, person) => {
      const back = leg(row, atHome);
      lengths[person]! += back;
      total += lengths[person]!;
      tie -= back;
    });
    return { lengths, total, tie: direction === 'nearest' ? tie : -tie };
  };
}

/** Yields the items with two swapped, a stretch reversed, or up to three moved elsewhere together. */
function* rearranged(items: readonly number[]): Generator<number[]> {
  for (let first = 0; first < items.length; first++) {
    for (let last = first + 1; last < items.length; last++) {
      const [before, between, after] = [
        items.slice(0, first),
        items.slice(first + 1, last),
        items.slice(last + 1),
      ];
      yield [...before, items[last]!, ...between, items[first]!, ...after];
      if (between.length) yield [...before, items[last]!, ...between.reverse(), items[first]!, ...after];
    }
    for (let length = 1; length <= LONGEST_MOVED_STRETCH && first + length <= items.length; length++) {
      const stretch = items.slice(first, first + length);
      const rest = [...items.slice(0, first), ...items.slice(first + length)];
      for (let place = 0; place <= rest.length; place++) {
        if (place !== first) yield [...rest.slice(0, place), ...stretch, ...rest.slice(place)];
      }
    }
  }
}
