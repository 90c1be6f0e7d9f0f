import 'fake-indexeddb/auto';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { MapPoint } from '@/run/map/itinerary';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';

const backend = freshBackend();
const ROADS = { path: '/functions/v1/road-distances' };
const timesAsked = () => backend.faults.requests({ ...ROADS, method: 'POST' }).length;

let app: Awaited<ReturnType<typeof startApp>>;

/** Anew, with what the phone kept. */
async function startApp() {
  vi.resetModules();
  const { signInApp } = await import('../../tests/support/app.ts');
  await signInApp(backend, 'crew');
  const { setCachedBusinessId, setCachedUserId } = await import('@/core/identity');
  setCachedBusinessId(people.owner.id);
  setCachedUserId(people.crew.id);
  const { storage } = await import('@/platform/storage');
  return { ...(await import('./roadGeometry')), setCachedUserId, storage };
}

beforeEach(async () => {
  backend.faults.reset();
  app = await startApp();
});

let runs = 0;
/** Each call gives another run. */
const aRun = (points = 3): MapPoint[] => {
  const lat = runs++ / 10;
  return Array.from({ length: points }, (_, index) => ({ lat, lng: index / 10 }));
};

test('the roads of a run are asked for once, and kept for a day', async () => {
  const run = aRun();
  const [geometry, ofOtherMap] = await Promise.all([
    app.loadRoadGeometry(run),
    app.loadRoadGeometry(run, false, new AbortController().signal),
  ]);
  expect(geometry.status).toBe('ready');
  expect(geometry.legs.map((leg) => [leg[0], leg.at(-1)])).toEqual([run.slice(0, 2), run.slice(1)]);
  expect(ofOtherMap).toEqual(geometry);
  expect(await app.loadRoadGeometry(run, true)).toEqual(geometry);

  await vi.waitFor(async () => expect((await app.storage.keys()).join()).toContain('routeGeometry'));
  app = await startApp();
  expect(await app.loadRoadGeometry(run)).toEqual(geometry);
  expect(timesAsked()).toBe(1);
});

test('after a failure it asks again in a minute, or when it must', async () => {
  const run = aRun();
  backend.faults.next(ROADS, { status: 500 }, { times: 2 });
  expect(await app.loadRoadGeometry(run)).toEqual({ status: 'unavailable', legs: [] });
  expect((await app.loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(1);

  vi.setSystemTime(Date.now() + 60_000);
  onTestFinished(() => void vi.useRealTimers());
  expect((await app.loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(2);
  expect((await app.loadRoadGeometry(run, true)).status).toBe('ready');
});

test('a map that closes leaves the others their roads', async () => {
  const run = aRun();
  const held = backend.faults.next(ROADS, 'stall');
  const maps = [new AbortController(), new AbortController()] as const;
  const answers = Promise.all(maps.map((map) => app.loadRoadGeometry(run, false, map.signal)));
  await vi.waitFor(() => expect(timesAsked()).toBe(1));
  maps[0].abort();
  held.release();
  expect((await answers).map(({ status }) => status)).toEqual(['unavailable', 'ready']);
});

test('what was asked before another member signed in is nobody’s', async () => {
  const run = aRun();
  const key = app.routeGeometryKey(run);
  const held = backend.faults.next(ROADS, 'stall');
  const answer = app.loadRoadGeometry(run);
  await vi.waitFor(() => expect(timesAsked()).toBe(1));
  app.setCachedUserId(people.office.id);
  held.release();
  expect((await answer).status).toBe('unavailable');
  expect(app.routeGeometryKey(run)).not.toBe(key);
  app.setCachedUserId(people.crew.id);
  expect((await app.loadRoadGeometry(run)).status).toBe('ready');
  expect(timesAsked()).toBe(2);
});

const road = (points: number) => Array(points).fill({ lat: 1, lng: 1 });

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
  const geometry = await app.loadRoadGeometry(aRun());
  expect(geometry).toEqual({ status, legs: status === 'ready' ? answer.legs : [] });
});

test('it asks only for runs that can be drawn', async () => {
  for (const run of [aRun(1), aRun(62), [...aRun(), { lat: 91, lng: 0 }]])
    expect((await app.loadRoadGeometry(run)).status).toBe('unavailable');
  expect(timesAsked()).toBe(0);
});
