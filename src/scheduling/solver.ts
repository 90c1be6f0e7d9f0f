// Finds a cheap path from a start through all stops to an end. It blocks the app while it runs, so its work is bounded.

export const EXACT_MAX_STOPS = 12;
const POLISH_MAX_STOPS = 200;
const POLISH_MAX_EVALUATIONS = 3_000_000;
const POLISH_BUDGET_MS = 400;

const LONGEST_MOVED_STRETCH = 3;

/**
 * The cost of the leg from point i to point j is at i * size + j. For `solvePath`, point 0 is the start, the last point
 * is the end, and the stops lie between.
 */
export interface CostMatrix {
  size: number;
  costs: Float64Array;
}

export interface Path {
  order: number[];
  /** Nothing was left to improve. */
  polished: boolean;
  /** No order is cheaper. */
  exact: boolean;
}

export function solvePath(matrix: CostMatrix, exactMax = EXACT_MAX_STOPS): Path {
  const stops = matrix.size - 2;
  if (stops <= exactMax) return { order: exactOrder(matrix), polished: true, exact: true };
  const order = nearestNeighbours(matrix);
  if (stops > POLISH_MAX_STOPS) return { order, polished: false, exact: false };
  return { ...polish(matrix, order), exact: false };
}

export function pathCost({ size, costs }: CostMatrix, order: readonly number[]): number {
  let total = 0;
  let last = 0;
  for (const stop of [...order, size - 1]) {
    total += costs[last * size + stop]!;
    last = stop;
  }
  return total;
}

/**
 * Finds the cheapest order with the Held-Karp algorithm: from the cheapest ways through small sets of stops, it works
 * out those through larger sets. A set is a number with a bit for each stop.
 */
function exactOrder({ size, costs }: CostMatrix): number[] {
  const stops = size - 2;
  if (stops <= 0) return [];
  const sets = 1 << stops;
  const cheapest = new Float64Array(sets * stops).fill(Infinity);
  const previous = new Int8Array(sets * stops).fill(-1);
  for (let stop = 0; stop < stops; stop++) cheapest[(1 << stop) * stops + stop] = costs[stop + 1]!;

  for (let set = 1; set < sets; set++) {
    for (let last = 0; last < stops; last++) {
      const before = set ^ (1 << last);
      if (!before || before > set) continue; // the set has only this stop, or lacks it
      let least = Infinity;
      for (let stop = 0; stop < stops; stop++) {
        const cost = cheapest[before * stops + stop]! + costs[(stop + 1) * size + last + 1]!;
        if (cost >= least) continue;
        least = cost;
        previous[set * stops + last] = stop;
      }
      cheapest[set * stops + last] = least;
    }
  }

  let set = sets - 1;
  let last = 0;
  let total = Infinity;
  for (let stop = 0; stop < stops; stop++) {
    const candidate = cheapest[set * stops + stop]! + costs[(stop + 1) * size + size - 1]!;
    if (candidate < total) {
      total = candidate;
      last = stop;
    }
  }
  const order: number[] = [];
  while (last >= 0) {
    order.push(last + 1);
    const before = previous[set * stops + last]!;
    set ^= 1 << last;
    last = before;
  }
  return order.reverse();
}

function nearestNeighbours({ size, costs }: CostMatrix): number[] {
  const left = Array.from({ length: size - 2 }, (_, index) => index + 1);
  const order: number[] = [];
  let last = 0;
  while (left.length) {
    let nearest = 0;
    for (let i = 1; i < left.length; i++) {
      if (costs[last * size + left[i]!]! < costs[last * size + left[nearest]!]!) nearest = i;
    }
    last = left.splice(nearest, 1)[0]!;
    order.push(last);
  }
  return order;
}

/**
 * Reverses stretches of the route, or moves short ones elsewhere, if that makes it cheaper. Each pass makes the first
 * such change.
 */
function polish({ size, costs }: CostMatrix, order: readonly number[]): Omit<Path, 'exact'> {
  const route = [0, ...order, size - 1];
  const stops = order.length;
  // The cost of driving from the start to each position, and back. So the cost of any stretch is one subtraction.
  const forth = new Float64Array(size);
  const back = new Float64Array(size);
  const leg = (from: number, to: number) => costs[route[from]! * size + route[to]!]!;
  const isLess = (a: number, b: number) => a < b - 1e-9 * (1 + Math.abs(b));
  let evaluations = 0;

  function reverseStretch(): boolean {
    for (let first = 1; first < stops; first++) {
      for (let last = first + 1; last <= stops; last++) {
        evaluations++;
        const now = leg(first - 1, first) + forth[last]! - forth[first]! + leg(last, last + 1);
        const reversed = leg(first - 1, last) + back[last]! - back[first]! + leg(first, last + 1);
        if (!isLess(reversed, now)) continue;
        route.splice(first, last - first + 1, ...route.slice(first, last + 1).reverse());
        return true;
      }
    }
    return false;
  }

  function moveStretch(): boolean {
    for (let length = 1; length <= LONGEST_MOVED_STRETCH; length++) {
      for (let first = 1; first + length - 1 <= stops; first++) {
        const last = first + length - 1;
        const forwards = forth[last]! - forth[first]!;
        const backwards = back[last]! - back[first]!;
        const saved = leg(first - 1, first) + forwards + leg(last, last + 1) - leg(first - 1, last + 1);
        for (let after = 0; after <= stops; after++) {
          if (after >= first - 1 && after <= last) continue;
          evaluations++;
          const opened = leg(after, after + 1);
          const asIs = leg(after, first) + forwards + leg(last, after + 1) - opened;
          const reversed = leg(after, last) + backwards + leg(first, after + 1) - opened;
          if (!isLess(Math.min(asIs, reversed), saved)) continue;
          const stretch = route.splice(first, length);
          if (reversed < asIs) stretch.reverse();
          route.splice(after < first ? after + 1 : after + 1 - length, 0, ...stretch);
          return true;
        }
      }
    }
    return false;
  }

  const deadline = performance.now() + POLISH_BUDGET_MS;
  let polished = false;
  while (!polished && evaluations <= POLISH_MAX_EVALUATIONS && performance.now() <= deadline) {
    for (let i = 1; i < size; i++) {
      forth[i] = forth[i - 1]! + leg(i - 1, i);
      back[i] = back[i - 1]! + leg(i, i - 1);
    }
    polished = !reverseStretch() && !moveStretch();
  }
  return { order: route.slice(1, -1), polished };
}
