/*
 * Checks round trips, segments to a depot and quick routes on generated and hand-made runs. For
 * short runs every order is priced to find the cheapest; for longer ones only reversed or moved
 * stretches are tried. `priceOf` adds up the legs apart from the solver, so both have to treat
 * undrivable legs alike. Generated runs come from a fixed seed, and the clock stands still unless
 * a test moves it.
 */
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MapPoint } from './mapPoint';
import { orderRoundTrip, orderRoute, orderRouteSegment, type RouteCost, type Stop } from './route';

const home = { lat: 0, lng: 0 };
const depot = { lat: 1, lng: 1 };

// On a busy machine too, the solver's time runs out only where a test says so.
const clock = vi.spyOn(performance, 'now');
beforeEach(() => void clock.mockReturnValue(0));
afterEach(() => void clock.mockReset());

const degrees = fc.double({ min: -2, max: 2, noNaN: true });
/**
 * Only the ids are unique; two stops may lie at the same place.
 */
const runOf = (minLength: number, maxLength: number) =>
  fc
    .uniqueArray(fc.tuple(fc.string(), degrees, degrees), {
      minLength,
      maxLength,
      selector: ([id]) => id,
      size: 'max',
    })
    .map((stops) => stops.map(([id, lat, lng]): Stop => ({ id, lat, lng })));
/** One-way streets: the way back costs something else, and some legs can't be driven at all. */
const streets = fc.nat().map((seed): RouteCost => (from, to) => {
  // The factors differ between the two ends, so the way back gets another cost, while the same leg
  // keeps its cost for a given seed.
  const mixed = Math.sin(seed + from.lat * 127 + from.lng * 311 + to.lat * 743 + to.lng * 953) * 10_000;
  const cost = (mixed - Math.floor(mixed)) * 100;
  // A cost below 3 picks an entry of the list by its whole part: 1.7 becomes Infinity, while 45.2
  // finds nothing there and stays. `??` lets NaN through, as it replaces only null and undefined.
  return [-1, Infinity, NaN][Math.floor(cost)] ?? cost;
});
const seeded = { seed: 20250106 };

function priceOf(ids: string[], stops: Stop[], to: MapPoint, cost: RouteCost): number {
  const points = [home, ...ids.map((id) => stops.find((stop) => stop.id === id)!), to];
  return points.slice(1).reduce((sum, point, index) => {
    // NaN fails both comparisons, so it costs 1e9 like the other undrivable legs. As the legs of
    // `streets` otherwise cost less than 100, one undrivable leg fewer outweighs any other saving.
    const leg = cost(points[index]!, point);
    return sum + (leg >= 0 && leg < Infinity ? leg : 1e9);
  }, 0);
}

/**
 * Puts each id first in turn, before every order of the others: 6 ids give 720 orders.
 */
const ordersOf = (ids: string[]): string[][] =>
  ids.length < 2
    ? [ids]
    : ids.flatMap((id, index) => ordersOf(ids.toSpliced(index, 1)).map((rest) => [id, ...rest]));

/** Yields each order that differs by one reversed stretch, or by a short stretch in another place. */
function* changesOf(ids: string[]): Generator<string[]> {
  for (let first = 0; first < ids.length; first++) {
    for (let last = first; last < ids.length; last++) {
      const stretch = ids.slice(first, last + 1);
      const rest = ids.toSpliced(first, stretch.length);
      yield rest.toSpliced(first, 0, ...stretch.toReversed());
      if (stretch.length > 3) continue;
      // This includes the stretch's old place, so the unchanged order is among the results.
      for (let place = 0; place <= rest.length; place++) {
        yield rest.toSpliced(place, 0, ...stretch);
        yield rest.toSpliced(place, 0, ...stretch.toReversed());
      }
    }
  }
}

test('no order of a short run is cheaper', async () => {
  const property = fc.property(runOf(1, 6), streets, (stops, cost) => {
    const orders = ordersOf(stops.map(({ id }) => id));
    const cheapest = (to: MapPoint) => Math.min(...orders.map((ids) => priceOf(ids, stops, to, cost)));
    const trip = orderRoundTrip(stops, home, { cost, tieTolerance: 0 });
    expect(trip.exact).toBe(true);
    expect(trip.cost).toBeCloseTo(cheapest(home), 5);
    expect(priceOf(trip.ids, stops, home, cost)).toBeCloseTo(trip.cost, 5);
    const segment = orderRouteSegment(stops, home, depot, { cost });
    expect(priceOf(segment.ids, stops, depot, cost)).toBeCloseTo(cheapest(depot), 5);
  });
  await fc.assert(property, seeded);
});

test('no reversed or moved stretch makes a long run cheaper', async () => {
  // From 13 stops on, a trip no longer counts as exact, so the cheapest order of all isn't
  // required here.
  const property = fc.property(runOf(13, 16), streets, (stops, cost) => {
    const { ids, polished } = orderRouteSegment(stops, home, depot, { cost });
    expect(polished).toBe(true);
    const price = priceOf(ids, stops, depot, cost);
    for (const other of changesOf(ids)) {
      // The unchanged order comes up too, at the same price, so the bound lies slightly below it:
      // by about 0.0005 for a price of 500.
      expect(priceOf(other, stops, depot, cost)).toBeGreaterThan(price - 1e-6 * (1 + price));
    }
  });
  await fc.assert(property, { ...seeded, numRuns: 20 });
});

test('each stop is visited once, in the same order however the stops are given', async () => {
  // A `minLength` as long as the run makes the subarray a full reordering of it.
  const shuffled = runOf(0, 70).chain((stops) =>
    fc.tuple(fc.constant(stops), fc.shuffledSubarray(stops, { minLength: stops.length })),
  );
  const property = fc.property(shuffled, streets, ([stops, others], streetCost) => {
    const ids = stops.map(({ id }) => id).sort();
    for (const cost of [undefined, streetCost]) {
      const trip = orderRoundTrip(stops, home, { cost });
      expect([...trip.ids].sort()).toEqual(ids);
      // Compares the cost and the flags as well as the order.
      expect(orderRoundTrip(others, home, { cost })).toEqual(trip);
      const segment = orderRouteSegment(stops, home, depot, { cost });
      expect([...segment.ids].sort()).toEqual(ids);
      expect(orderRouteSegment(others, home, depot, { cost })).toEqual(segment);
      expect(orderRoute(stops, home, { cost }).ids.sort()).toEqual(ids);
    }
  });
  await fc.assert(property, { ...seeded, numRuns: 40 });
});

const scattered = (count: number): Stop[] =>
  Array.from({ length: count }, (_, index) => ({
    id: String(index),
    lat: Math.sin(index * 12.9),
    lng: Math.sin(index * 78.2),
  }));

// 12 and 13 lie on either side of the limit for an exact run, 200 and 201 on either side of the
// one for a polished run.
test.each([
  [0, { polished: true, exact: true, cost: 0 }],
  [12, { polished: true, exact: true }],
  [13, { polished: true, exact: false }],
  [200, { polished: true, exact: false }],
  [201, { polished: false, exact: false }],
])('a run of %i stops', (count, expected) => {
  expect(orderRoundTrip(scattered(count), home)).toMatchObject(expected);
});

test('when the time is up, the run is whole but not polished', () => {
  let now = 0;
  // Each reading moves the clock on by 150 ms, so the time runs out after a number of readings,
  // however fast the machine is.
  clock.mockImplementation(() => (now += 150));
  const stops = scattered(60);
  const { ids, polished } = orderRoundTrip(stops, home);
  expect(polished).toBe(false);
  expect(ids.sort()).toEqual(stops.map(({ id }) => id).sort());
});

/** These stops lie on a ring road, which passes the near one first. */
const ring = { near: { lat: 1, lng: 0.5 }, middle: { lat: 1.5, lng: 1.5 }, far: { lat: 0.5, lng: 3 } };
/**
 * A leg eastwards or home costs 1, any other 10: near, middle, far comes to 4 in all, the other
 * way round to 22.
 */
const oneWayRing: RouteCost = (from, to) => (to === home || to.lng > from.lng ? 1 : 10);
/** Both ends are equally far, and the second stop is farther than the third. */
const bay = {
  left: { lat: 1, lng: 1 },
  far: { lat: 0.6, lng: 2 },
  near: { lat: -0.6, lng: 1.6 },
  right: { lat: -1, lng: 1 },
};
const named = (places: Record<string, MapPoint>) =>
  Object.entries(places).map(([id, place]) => ({ id, ...place }));

// In the bay, both ends are about 1.41 degrees from home, so the stops after them decide: `far` at
// about 2.09 degrees, `near` at 1.71.
test.each([
  ['the far end first', ring, {}, 'far middle near'],
  ['the near end first', ring, { direction: 'nearest' }, 'near middle far'],
  ['the farther side first', bay, {}, 'left far near right'],
  ['the nearer side first', bay, { direction: 'nearest' }, 'right near far left'],
  ['a cheaper way round beats the direction', ring, { cost: oneWayRing }, 'near middle far'],
] as const)('a round trip: %s', (_case, places, options, expected) => {
  expect(orderRoundTrip(named(places), home, options).ids.join(' ')).toBe(expected);
});

test.each([
  ['far end first', ring, {}, 'far middle near'],
  ['near end first', ring, { direction: 'nearest' }, 'near middle far'],
  ['two stops', { near: ring.near, far: ring.far }, {}, 'far near'],
  ['equally far stops begin with the first', { a: home, b: home, c: home }, {}, 'a c b'],
] as const)('a quick route: %s', (_case, places, options, expected) => {
  expect(orderRoute(named(places), home, options).ids.join(' ')).toBe(expected);
});
