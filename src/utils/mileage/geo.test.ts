import { expect, test } from 'vitest';
import { haversineM } from '@/scheduling/route';
import { filterFixes, pathMetres, type LocationFix } from './geo';

const DEGREE_M = 111_194.93;

/** So many metres east of the first point, after so many seconds. */
const fix = (metres: number, seconds: number, accuracy: number | null = 5): LocationFix => ({
  lat: 0,
  lng: metres / DEGREE_M,
  accuracy,
  timestamp: seconds * 1000,
});

test('distances are in metres', () => {
  expect(haversineM({ lat: 0, lng: 0 }, { lat: 0, lng: 1 })).toBeCloseTo(DEGREE_M, 1);
  expect(pathMetres([fix(0, 0), fix(300, 1), fix(100, 2)])).toBeCloseTo(500, 1);
  expect(pathMetres([fix(10, 0)])).toBe(0);
});

const previous = fix(0, 0);
test.each([
  ['just accurate and far enough', [fix(20.001, 10, 50)], [20.001]],
  ['too vague', [fix(500, 10, 50.1)], []],
  ['of unknown accuracy', [fix(500, 10, null)], []],
  ['too close', [fix(19.9, 10)], []],
  ['small steps add up', [fix(15, 10), fix(30, 20)], [30]],
  ['as fast as a car can be', [fix(699.9, 10)], [699.9]],
  ['a jump, from which the next fix is not measured', [fix(5000, 10), fix(100, 20)], [100]],
  ['out of order', [fix(200, 20), fix(100, 10)], [100, 200]],
  ['two of the same moment', [fix(100, 10), fix(200, 10)], [100]],
  ['from before the last one', [fix(100, -10)], []],
  [
    'no place on earth, no time',
    [
      { ...fix(100, 10), lat: NaN },
      { ...fix(100, 10), timestamp: NaN },
    ],
    [],
  ],
])('fixes: %s', (_case, raw, kept) => {
  const metres = filterFixes(raw, previous).map((point) => haversineM(previous, point));
  expect(metres).toEqual(kept.map((each) => expect.closeTo(each, 1)));
});
