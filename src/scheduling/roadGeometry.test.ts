import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { sha256 } from '@/platform/hash';
import type { MapPoint } from './mapPoint';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { keepRoads, readKeptRoads } from './keptRoads';
import { loadRoadGeometry, routeGeometryKey } from './roadGeometry';

const backend = freshBackend();
const ROADS = { path: '/functions/v1/road-distances' };
const timesAsked = () => backend.faults.requests({ ...ROADS, method: 'POST' }).length;

beforeAll(async () => {
  await signInApp(backend, 'crew');
  setCachedBusinessId(people.owner.id);
  setCachedUserId(people.crew.id);
});
beforeEach(() => backend.faults.reset());

let runs = 0;
/** Each call gives another run. */
const aRun = (points = 3): MapPoint[] => {
  const lat = runs++ / 10;
  return Array.from({ length: points }, (_, index) => ({ lat, lng: index / 10 }));
};

const road = (points: number): MapPoint[] => Array(points).fill({ lat: 1, lng: 1 });

test('the roads of a run are asked for once, and kept', async () => {
  const run = aRun();
  const [geometry, ofOtherMap] = await Promise.all([
    loadRoadGeometry(run),
    loadRoadGeometry(run, false, new AbortController().signal),
  ]);
  expect(geometry.status).toBe('ready');
  expect(geometry.legs.map((leg) => [leg[0], leg.at(-1)])).toEqual([run.slice(0, 2), run.slice(1)]);
  expect(ofOtherMap).toEqual(geometry);
  expect(await loadRoadGeometry(run, true)).toEqual(geometry);
  expect(timesAsked()).toBe(1);
  const name = await sha256(routeGeometryKey(run));
  await vi.waitFor(async () => expect(await readKeptRoads(name, 0)).toEqual(geometry.legs));
});

test('what the phone has kept needs no network', async () => {
  const run = aRun();
  const legs = [road(2), []];
  await keepRoads(await sha256(routeGeometryKey(run)), legs, () => true);
  expect(await loadRoadGeometry(run)).toEqual({ status: 'ready', legs });
  expect(timesAsked()).toBe(0);
});

test('after a failure it asks again in a minute, or when it must', async () => {
  const run = aRun();
  backend.faults.next(ROADS, { status: 500 }, { times: 2 });
  expect(await loadRoadGeometry(run)).toEqual({ status: 'unavailable', legs: [] });
  expect((await loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(1);

  vi.setSystemTime(Date.now() + 60_000);
  onTestFinished(() => void vi.useRealTimers());
  expect((await loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(2);
  expect((await loadRoadGeometry(run, true)).status).toBe('ready');
});

test('a map that closes leaves the others their roads', async () => {
  const run = aRun();
  const held = backend.faults.next(ROADS, 'stall');
  const maps = [new AbortController(), new AbortController()] as const;
  const answers = Promise.all(maps.map((map) => loadRoadGeometry(run, false, map.signal)));
  await vi.waitFor(() => expect(timesAsked()).toBe(1));
  maps[0].abort();
  held.release();
  expect((await answers).map(({ status }) => status)).toEqual(['unavailable', 'ready']);
});

test('what was asked before another member signed in is nobody’s', async () => {
  const run = aRun();
  const key = routeGeometryKey(run);
  const held = backend.faults.next(ROADS, 'stall');
  const answer = loadRoadGeometry(run);
  await vi.waitFor(() => expect(timesAsked()).toBe(1));
  setCachedUserId(people.office.id);
  held.release();
  expect((await answer).status).toBe('unavailable');
  expect(routeGeometryKey(run)).not.toBe(key);
  setCachedUserId(people.crew.id);
  expect((await loadRoadGeometry(run)).status).toBe('ready');
  expect(timesAsked()).toBe(2);
});

test.each<[string, { legs?: object[][]; [field: string]: unknown }, string]>([
  ['a road for each leg, or none', { legs: [road(6000), []] }, 'ready'],
  ['a leg too few', { legs: [road(2)] }, 'unavailable'],
  ['a road with one end', { legs: [road(2), road(1)] }, 'unavailable'],
  ['too many points', { legs: [road(3000), road(3001)] }, 'unavailable'],
  ['a point outside the earth', { legs: [[...road(2), { lat: 91, lng: 0 }], []] }, 'unavailable'],
  ['no success', { success: false, legs: [[], []] }, 'unavailable'],
  ['no roads on offer', { enabled: false, reason: 'disabled' }, 'disabled'],
])('an answer with %s', async (_case, answer, status) => {
  backend.faults.next(ROADS, { status: 200, body: { success: true, ...answer } });
  const geometry = await loadRoadGeometry(aRun());
  expect(geometry).toEqual({ status, legs: status === 'ready' ? answer.legs : [] });
});

test('it asks only for runs that can be drawn', async () => {
  for (const run of [aRun(1), aRun(62), [...aRun(), { lat: 91, lng: 0 }]])
    expect((await loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(0);
});
