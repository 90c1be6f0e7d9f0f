import { expect, test } from 'vitest';
import {
  calculateDayCentroid,
  calculateOrvaneBonus,
  clusterSegmentDelta,
  countClusterSegments,
  getJobCluster,
} from './clusters';

test.each([
  [0, -60],
  [1.5, -45],
  [6, 0],
  [9, 0],
])('a job %s km away is worth %i', (km, bonus) => {
  expect(calculateOrvaneBonus(km)).toBe(bonus);
});

const brisbane = { lat: -27.4698, lng: 153.0251 };

test.each([
  [{ address_text: '12 Smith St, Paddington QLD 4064', ...brisbane }, 'SUBURB:PADDINGTON'],
  [{ address_text: '1 Main Rd, Surfers Paradise qld 4217' }, 'SUBURB:SURFERS PARADISE'],
  [{ address_text: '12 Smith St, Paddington QLD', ...brisbane }, 'GRID:-27.47_153.03'],
  [{ address_text: '1 Elm St, Denver CO 80202', lat: 0, lng: 0 }, 'GRID:0.00_0.00'],
  [{ lat: NaN, lng: 153 }, 'UNKNOWN_CLUSTER'],
])('%j lies in %s', (job, cluster) => {
  expect(getJobCluster(job)).toBe(cluster);
});

const [a, b, c] = [1, 2, 3].map((lat) => ({ lat, lng: 0 }));
const unknown = {};

test.each([
  [[], 0],
  [[unknown, unknown], 1],
  [[a, a, unknown, a, b, a], 3],
])('stretches of one cluster, run %#', (run, segments) => {
  expect(countClusterSegments(run as object[])).toBe(segments);
});

test.each([
  ['between two others', c, a, b, 1],
  ['inside another', c, a, a, 2],
  ['beside its own', a, a, b, 0],
  ['at the end', c, a, undefined, 1],
  ['without a place', unknown, a, b, 0],
])('a job %s', (_case, job, before, after, added) => {
  expect(clusterSegmentDelta(job!, before, after)).toBe(added);
});

test('the middle of a day counts the jobs that have a place', () => {
  expect(calculateDayCentroid([{ lat: 0, lng: 0 }, { lat: 2, lng: 4 }, unknown])).toEqual({
    lat: 1,
    lng: 2,
    count: 2,
  });
  expect(calculateDayCentroid([unknown])).toBeNull();
});
