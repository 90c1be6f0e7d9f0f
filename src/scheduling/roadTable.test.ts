/*
 * Checks how the road look-up turns the server's answers into tables and leg lengths, or into null
 * and errors. A test takes the backend's own answer or plants one for the next requests, then
 * compares the result and, in places, the number of requests and the names of logged events.
 * Faults, pause and event list are shared, so they are cleared before each test.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { network } from '@/platform/network';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { kmNorth } from '../../tests/support/runs.ts';
import { fetchLegDistances, fetchRoadTable, resetRoadTableMemo } from './roadTable';

const backend = freshBackend();
const ROADS = { path: '/functions/v1/road-distances', method: 'POST' };
const timesAsked = () => backend.faults.requests(ROADS).length;
const run = (points: number) => Array.from({ length: points }, (_, km) => kmNorth(km));

let events: string[];

beforeAll(() => signInApp(backend, 'owner'));
beforeEach(() => {
  backend.faults.reset();
  // The pause after a "disabled" answer lives in the module, so without this reset a later look-up
  // could return null without asking.
  resetRoadTableMemo();
  events = [];
  vi.spyOn(logger, 'logEvent').mockImplementation((name) => void events.push(name));
});

test('the drives between all stops of a day', async () => {
  const table = await fetchRoadTable(run(3), { requireRoads: true });
  expect(table).toMatchObject({ knownPairs: 6, fetchedElements: 6, budgetHit: false });
  expect(table?.durations).toEqual([
    [0, 91, 182],
    [91, 0, 91],
    [182, 91, 0],
  ]);
  expect(table?.distances?.[0]).toEqual([0, 1000, 2000]);
  expect(events).toEqual(['road_table_fetched']);
});

const row = [0, 60];
const sound = { success: true, durations: [row, row], distances: [row, row], meta: { known_pairs: 2 } };
const NONE = 'road_times_unavailable';

// Each case ends with the outcome under `requireRoads`, a table or the error's message, and the
// ending of the logged event, empty for none. The cap logs nothing because its error is rethrown
// before the failure is logged; an answer without known drives throws inside the `try`, so it is
// logged.
test.each<[string, object | string, string, string]>([
  ['as text', JSON.stringify(sound), 'table', 'fetched'],
  [
    'switched off for a reason of its own',
    { ...sound, meta: { enabled: false, known_pairs: 2 } },
    'table',
    'fetched',
  ],
  ['without success', { ...sound, success: false }, NONE, 'failed'],
  ['with a row too few', { ...sound, durations: [row] }, NONE, 'failed'],
  ['that is no answer', '<html>', NONE, 'failed'],
  ['without any road', { ...sound, meta: { known_pairs: 0 } }, NONE, 'failed'],
  ['after the last look-up of the day', { ...sound, meta: { budget_hit: true } }, 'road_times_capped', ''],
])('an answer %s', async (_case, body, outcome, event) => {
  backend.faults.next(ROADS, { status: 200, body }, { times: 2 });
  const answer = fetchRoadTable(run(2), { requireRoads: true });
  expect(
    await answer.then(
      () => 'table',
      (error: Error) => error.message,
    ),
  ).toBe(outcome);
  // Has to come before the second look-up, which can log an event of its own.
  expect(events).toEqual(event ? [`road_table_${event}`] : []);
  // Without `requireRoads`, a failure isn't thrown.
  expect((await fetchRoadTable(run(2))) !== null).toBe(outcome === 'table');
});

test('distances with a gap are left out', async () => {
  // The second row is one entry short, which drops all distances but keeps the durations.
  backend.faults.next(ROADS, { status: 200, body: { ...sound, distances: [row, [0]] } });
  expect(await fetchRoadTable(run(2))).toMatchObject({ durations: [row, row], distances: null });
});

test('a server without roads is left alone for half an hour', async () => {
  const body = { success: true, meta: { enabled: false, reason: 'disabled' } };
  backend.faults.next(ROADS, { status: 200, body });
  const ask = () => fetchRoadTable(run(2), { requireRoads: true });
  expect(await ask()).toBeNull();
  const asked = Date.now();
  // Registered before the clock is moved, so the real time comes back even if an expectation
  // fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(asked + 29 * 60_000);
  expect(await ask()).toBeNull();
  expect(timesAsked()).toBe(1);
  vi.setSystemTime(asked + 31 * 60_000);
  expect(await ask()).not.toBeNull();
});

test('what can’t be answered isn’t asked', async () => {
  expect(await fetchRoadTable(run(1), { requireRoads: true })).toBeNull();
  await expect(fetchRoadTable(run(61), { requireRoads: true })).rejects.toThrow(NONE);
  expect(await fetchRoadTable(run(61))).toBeNull();
  expect(await fetchLegDistances(run(61))).toBeNull();
  const state = vi.spyOn(network, 'read');
  state.mockResolvedValueOnce({ isConnected: true, isInternetReachable: false, type: 'wifi' });
  await expect(fetchRoadTable(run(2), { requireRoads: true })).rejects.toThrow(NONE);
  // All of these exits come before the `try`, so they neither send nor log anything.
  expect([timesAsked(), events]).toEqual([0, []]);
  // If the network state can't be read, the look-up takes it as online and asks.
  state.mockRejectedValueOnce(new Error('No such service'));
  expect(await fetchRoadTable(run(2))).not.toBeNull();
});

test('the length of each leg, as far as it is known', async () => {
  expect(await fetchLegDistances(run(3))).toEqual([1000, 1001]);
  // A negative number and a text aren't distances, so only 9 remains. The same three legs fit a
  // run of four points, but not one of five, which needs four legs.
  const legs = [{ metres: -5 }, { metres: '7' }, { metres: 9 }];
  backend.faults.next(ROADS, { status: 200, body: { success: true, legs } }, { times: 2 });
  expect(await fetchLegDistances(run(4))).toEqual([null, null, 9]);
  expect(await fetchLegDistances(run(5))).toBeNull();
  backend.faults.next(ROADS, { status: 500 });
  expect(await fetchLegDistances(run(3))).toBeNull();
  // Only the 500 is logged; a wrong number of legs returns null without an event.
  expect(events).toEqual(['road_legs_failed']);
});
