/*
 * Checks fitted rates, estimated drives and remembered drives, mostly on points along one line
 * north, where distances are round numbers. Tables are generated at a constant rate, and single
 * entries are then changed to tell tabled drives from estimated ones.
 */
import { expect, test, vi } from 'vitest';
import { home, kmNorth } from '../../tests/support/runs.ts';
import {
  cachedRoadSeconds,
  crowKm,
  fitMinsPerKm,
  fitTableMinsPerKm,
  makeRoadCost,
  rememberRoadTravel,
} from './roadTravel';

const drives = (count: number, minsPerKm: number, km = 10) =>
  Array.from({ length: count }, () => ({ crowKm: km, driveMins: km * minsPerKm }));

// The rate is the sum of km × minutes over the sum of km². With long and short drives that is 20 ×
// (900 + 300) / (20 × (900 + 100)) = 1.2, where a plain mean would give 2. Drives of 0.04 km are
// dropped, which leaves 39, one short of the 40 needed.
test.each([
  ['enough drives', drives(40, 2), 2],
  ['too few', drives(39, 2), null],
  ['drives within one street say nothing', [...drives(39, 2), ...drives(9, 50, 0.04)], null],
  ['long drives weigh more', [...drives(20, 1, 30), ...drives(20, 3, 10)], 1.2],
  ['faster than any car', drives(40, 0.4), null],
  ['slower than a walk', drives(40, 7), null],
])('minutes a kilometre: %s', (_case, pairs, rate) => {
  const fitted = fitMinsPerKm(pairs);
  if (rate === null) expect(fitted).toBeNull();
  else expect(fitted).toBeCloseTo(rate);
});

/** A table in which each kilometre takes `minsPerKm`. */
const tableOf = (points: { lat: number; lng: number }[], minsPerKm: number) => ({
  durations: points.map((from) => points.map((to): number | null => crowKm(from, to) * minsPerKm * 60)),
});
const four = [0, 10, 20, 30].map(kmNorth);

test('a drive takes what the table says, and what is missing is estimated from the rest', () => {
  const table = tableOf(four, 2);
  table.durations[0]![3] = 999;
  const onFallback = vi.fn();
  const cost = makeRoadCost(table, [...four, kmNorth(10)], { onFallback });
  expect(cost(four[0]!, four[3]!)).toBe(999);
  expect(cost(four[1]!, kmNorth(10.0001))).toBe(0);
  expect(onFallback).not.toHaveBeenCalled();

  table.durations[0]![1] = null;
  // The gap leaves 11 known drives, one short of the 12 that a fit needs, so without `minsPerKm`
  // the default rate would apply. With it, 10 km × 2 × 60 = 1200 seconds.
  const gappy = makeRoadCost(table, four, { minsPerKm: 2, onFallback });
  expect(gappy(four[0]!, four[1]!)).toBeCloseTo(1200, 0);
  expect(gappy(four[0]!, kmNorth(5))).toBeCloseTo(600, 0);
  expect(onFallback).toHaveBeenCalledTimes(2);
});

test('three points say too little of the roads around', () => {
  const three = four.slice(0, 3);
  expect(fitTableMinsPerKm(tableOf(three, 2), three)).toBeNull();
  expect(fitTableMinsPerKm(tableOf(four, 2), four)).toBeCloseTo(2);
  // Three points have only 6 drives, so the default rate applies: 10 km × 1.05 × 60 = 630.
  expect(makeRoadCost(tableOf(three, 2), three)(home, kmNorth(-10))).toBeCloseTo(630, 0);
});

test('the drives of the last table are remembered, each way by itself', () => {
  const [a, b] = [kmNorth(1), kmNorth(2)];
  rememberRoadTravel([a, b], {
    durations: [
      [0, 300],
      [-1, 0],
    ],
  });
  expect([cachedRoadSeconds(a, b), cachedRoadSeconds(b, a), cachedRoadSeconds(a, a)]).toEqual([300, null, 0]);
  expect(cachedRoadSeconds(a, { lat: null, lng: 153 })).toBeNull();
  // Each call replaces the whole memory, so the earlier drive is gone.
  rememberRoadTravel([a], { durations: [[0]] });
  expect(cachedRoadSeconds(a, b)).toBeNull();
});
