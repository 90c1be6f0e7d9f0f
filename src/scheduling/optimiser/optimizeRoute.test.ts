import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { setCachedBusinessId } from '@/core/identity';
import { findPosition } from '@/platform/position';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { home, kmNorth } from '../../../tests/support/runs.ts';
import { cachedRoadSeconds } from '../roadTravel';
import { fetchDayLockSignature, optimizeRouteForDate } from './optimizeRoute';

vi.mock('@/platform/position', () => ({ findPosition: vi.fn(async () => null) }));

const backend = freshBackend();
const { owner, crew } = people;
const date = '2025-04-10';
const ROADS = { path: '/functions/v1/road-distances' };
const SAVE = { path: '/rest/v1/rpc/set_day_order' };
const JOBS = { path: '/rest/v1/jobs', method: 'GET' };

beforeEach(async () => {
  backend.faults.reset();
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  await backend.regions.AU.db.query('delete from jobs');
  await signInApp(backend, 'office');
  setCachedBusinessId(owner.id);
});

/** A job at each of these distances from home, in this order */
async function aDay(...jobs: (Partial<Row<'jobs'>> & { km: number })[]) {
  const clients = jobs.map(({ km }) => aClient(kmNorth(km)));
  const rows = jobs.map(({ km: _km, ...fields }, index) =>
    aJob({ scheduled_date: date, client_id: clients[index]!.id, sort_order: index + 1, ...fields }),
  );
  await backend.insert('clients', clients);
  await backend.insert('jobs', rows);
  return { clients, ids: rows.map(({ id }) => id) };
}

async function storedOrder(): Promise<string[]> {
  const { rows } = await backend.regions.AU.db.query('select id from jobs order by sort_order');
  return rows.map(({ id }) => id);
}

test('a day gets the shortest order by road, and each job its place', async () => {
  const { clients, ids } = await aDay(
    { km: 4 },
    { km: 12, status: 'skipped' },
    { km: 1, client_id: null },
    { km: 16 },
  );
  const [near, skipped, unplaced, far] = ids;
  expect(await optimizeRouteForDate(date, home)).toEqual({ ok: true, changed: true, roadTimes: true });
  expect(await storedOrder()).toEqual([far, skipped, near, unplaced]);
  expect(cachedRoadSeconds(home, kmNorth(16))).toBeGreaterThan(0);

  // `updated_at` stays the same, so that edits made offline don't conflict.
  const app = await backend.clientFor('office');
  const { data } = await app
    .from('clients')
    .select('route_order, updated_at')
    .eq('id', clients[3]!.id)
    .single()
    .throwOnError();
  expect(data).toEqual({ route_order: 1, updated_at: clients[3]!.updated_at });
  expect(await optimizeRouteForDate(date, home)).toEqual({ ok: true, changed: false });
});

test('a day with more places than one table has is sorted run by run, and only the runs that are asked for', async () => {
  const crews = Array.from({ length: 7 }, () => randomUUID());
  const inTurn = crews.flatMap((assigned_to, run) =>
    Array.from({ length: 9 }, (_, stop) => ({ km: run * 20 + ((stop * 4) % 9) + 1, assigned_to })),
  );
  const { ids } = await aDay(...inTurn, ...Array.from({ length: 61 }, (_, n) => ({ km: n + 0.5 })));
  await backend.regions.AU.db.query('truncate road_legs');
  const drives = async () => (await backend.regions.AU.db.query('select * from road_legs')).rows.length;

  expect(await optimizeRouteForDate(date, home, { operatorFilter: crews[0] })).toMatchObject({
    changed: true,
    roadTimes: true,
  });
  expect(await drives()).toBe(10 * 9);
  expect((await storedOrder()).slice(9)).toEqual(ids.slice(9));

  expect(await optimizeRouteForDate(date, home)).toMatchObject({ changed: true, roadTimes: true });
  // None between the unassigned jobs: they are too many for one request.
  expect(await drives()).toBe(7 * 10 * 9);
  expect(await optimizeRouteForDate(date, home)).toEqual({ ok: true, changed: false });
});

test('a run that can’t be planned leaves the others theirs', async () => {
  const lock = { km: 4, assigned_to: crew.id };
  const { ids } = await aDay(
    { ...lock, fixed_start_time: '09:00' },
    { ...lock, fixed_start_time: '09:10:00' },
    { km: 4 },
    { km: 12 },
  );
  const tooTight = { lockId: ids[1], lockTime: '09:10:00' };
  expect(await optimizeRouteForDate(date, home)).toMatchObject({ changed: true, tooTight });
  expect(await storedOrder()).toEqual([ids[0], ids[1], ids[3], ids[2]]);
  const failure = { ok: false, changed: false, reason: 'lock_too_tight', ...tooTight };
  expect(await optimizeRouteForDate(date, home)).toEqual(failure);
  expect(await optimizeRouteForDate(date, home, { operatorFilter: null })).toEqual({
    ok: true,
    changed: false,
  });
});

test('today a lock whose time has passed comes next, by the business’s clock', async () => {
  setClock(`${date}T10:30[Australia/Brisbane]`, 'America/New_York');
  const { ids } = await aDay({ km: 4 }, { km: 8, fixed_start_time: '09:00' });
  const overdue = { lockId: ids[1], lockTime: '09:00' };
  const options = { tzid: 'Australia/Brisbane' };
  expect(await optimizeRouteForDate(date, home, options)).toMatchObject({ changed: true, overdue });
  expect(await storedOrder()).toEqual([ids[1], ids[0]]);
});

test('a lock that somebody changes meanwhile stops it', async () => {
  const { ids } = await aDay({ km: 4 }, { km: 8 });
  const before = await fetchDayLockSignature(owner.id, date);
  const held = backend.faults.next(ROADS, 'stall');
  const result = optimizeRouteForDate(date, home);
  await vi.waitFor(() => expect(backend.faults.requests(ROADS)).toHaveLength(1));
  await backend.regions.AU.db.query(`update jobs set fixed_start_time = '15:00' where id = $1`, [ids[0]]);
  held.release();
  expect(await result).toEqual({ ok: false, changed: false, reason: 'locks_changed' });
  expect(await storedOrder()).toEqual(ids);
  expect([before, await fetchDayLockSignature(owner.id, date)]).toEqual(['', `${ids[0]}@900`]);
});

const gap = {
  success: true,
  durations: [
    [0, 1, 1],
    [1, 0, null],
    [1, 1, 0],
  ],
  meta: { known_pairs: 5 },
};

test.each([
  ['fetch_error', () => backend.faults.next(JOBS, { status: 400 })],
  ['road_times_unavailable', () => backend.faults.next(ROADS, { status: 500 })],
  ['road_times_unavailable', () => backend.faults.next(ROADS, { status: 200, body: gap })],
  [
    'road_times_capped',
    () =>
      backend.faults.next(ROADS, {
        status: 200,
        body: { ...gap, meta: { known_pairs: 5, budget_hit: true } },
      }),
  ],
  ['rpc_error', () => backend.faults.next(SAVE, { status: 400 })],
])('%s leaves the day as it is', async (reason, fail) => {
  const { ids } = await aDay({ km: 4 }, { km: 8 });
  fail();
  expect(await optimizeRouteForDate(date, home)).toEqual({ ok: false, changed: false, reason });
  expect(await storedOrder()).toEqual(ids);
});

test('it needs a job that can move, and a place to start from', async () => {
  await aDay({ km: 4, fixed_start_time: '09:00' }, { km: 8, started_at: `${date}T08:00:00Z` });
  expect(await optimizeRouteForDate(date, home)).toMatchObject({ reason: 'no_jobs' });
  expect(await optimizeRouteForDate(date, { lat: 0, lng: 0 })).toMatchObject({ reason: 'no_home' });
  vi.mocked(findPosition).mockResolvedValueOnce(home);
  expect(await optimizeRouteForDate(date)).toMatchObject({ reason: 'no_jobs' });
});
