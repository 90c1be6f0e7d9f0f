import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { setLookupLanguage } from '@/i18n/messages';
import type { NewRow } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog, ute } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, aTrip } from '../../../tests/support/records.ts';
import { kmNorth } from '../../../tests/support/runs.ts';
import { loadMileageContext } from './context';
import type { RecordedLeg } from './dayPlan';
import { rebuildMileageDays } from './rebuild';
import { saveHomeOffice } from './settingsData';
import { approveTrip, editTrip } from './tripWrites';
import { archiveVehicle, saveVehicle, setDefaultVehicle } from './vehicleData';
import type { RebuildOptions } from './writeDriverDay';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner, crew } = people;
const yesterday = '2025-01-06';
const today = '2025-01-07';

/** Adds completed jobs on the road north from home, 4 km apart. Their clients are "Client 1" and so on. */
async function work(count: number, fields: Partial<NewRow<'jobs'>> = {}) {
  const clients = Array.from({ length: count }, (_, index) =>
    aClient({ name: `Client ${index + 1}`, ...kmNorth(4 * (index + 1)) }),
  );
  const jobs = clients.map(({ id }, index) =>
    aJob({ client_id: id, status: 'completed', sort_order: index, ...fields }),
  );
  await backend.insert('clients', clients);
  await backend.insert('jobs', jobs);
  return jobs.map(({ id }) => id);
}

const change = (jobId: string | undefined, fields: string) =>
  log.sql(`update jobs set ${fields} where id = $1`, jobId);

const rebuild = async (days = [yesterday], legs: RecordedLeg[] = [], options?: RebuildOptions) =>
  rebuildMileageDays(await loadMileageContext(), days, legs, options);

/** Such as "5 Home Road > Client 1" */
const drives = async (where?: string) =>
  (await log.trips(where)).map(({ from_label, to_label }) => `${from_label} > ${to_label}`);

const nothing = { days: 1, written: 0, failed: 0 };

test('a day with many drives is built with as many requests as one with few, and only once', async () => {
  const asked = async (day: string) => {
    backend.faults.reset();
    const result = await rebuild([day]);
    const ofApp = /^\/(functions|rest\/v1\/(jobs|mileage_trips|rpc))/;
    return { ...result, requests: backend.faults.requests({ path: ofApp }).map(({ path }) => path) };
  };
  await work(2);
  await work(29, { scheduled_date: '2025-01-05' });
  const few = await asked(yesterday);
  expect(few).toMatchObject({ days: 1, written: 3, failed: 0 });
  expect(await asked('2025-01-05')).toEqual({ ...few, written: 30 });
  expect([log.tripWrites(), log.roadRequests()]).toEqual([1, 1]);
  expect(await asked('2025-01-05')).toMatchObject(nothing);
  expect([log.tripWrites(), log.roadRequests()]).toEqual([0, 0]);

  const [first, between, last] = await log.trips(`trip_date = '${yesterday}'`);
  expect(first).toMatchObject({
    driver_id: owner.id,
    vehicle_id: ute,
    purpose: 'Lawn mowing for Client 1',
    classification: 'commuting',
    method: 'lookup',
    miles_counted: 2.49,
    lookup_source: 'geoapify',
  });
  expect([between?.classification, last?.to_kind]).toEqual(['business', 'end']);
});

test('the owner drives from home and back, crew between their jobs, which may be only some of the days', async () => {
  await work(2, { assigned_to: crew.id });
  await work(1, { location_address: '7 Back Lane ', service_type: null });
  expect(await rebuild([yesterday, yesterday, 'someday', '2025-01-08'])).toEqual({ ...nothing, written: 3 });
  expect(await drives(`driver_id = '${crew.id}'`)).toEqual(['Client 1 > Client 2']);
  expect(await log.trips(`driver_id = '${owner.id}'`)).toMatchObject([
    { to_label: 'Client 1, 7 Back Lane', purpose: 'Job for Client 1' },
    { from_label: 'Client 1, 7 Back Lane', to_label: '5 Home Road' },
  ]);
  const days = Array.from({ length: 20 }, (_, index) => `2024-12-${index + 10}`);
  expect(await rebuild([...days, yesterday])).toEqual({ ...nothing, days: 14 });

  await log.sql('delete from mileage_settings');
  backend.faults.reset();
  expect(await rebuild()).toEqual({ ...nothing, days: 0 });
  await log.signIn('crew');
  expect(await rebuild()).toEqual({ ...nothing, days: 0 });
  expect(backend.faults.requests({ path: '/rest/v1/jobs' })).toEqual([]);
});

test('the owner’s drives count for the business, also when the only vehicle is a crew member’s own', async () => {
  await log.sql(`update vehicles set ownership = 'crew_own'`);
  await work(1);
  await rebuild();
  expect(await log.trips()).toMatchObject(Array(2).fill({ driver_id: owner.id, vehicle_id: null }));
});

test('drives keep their vehicle, also when another is the default by now or theirs was removed', async () => {
  const [first] = await work(2);
  await change(first, `status = 'pending'`);
  await rebuild();
  const van = {
    id: randomUUID(),
    name: 'Van',
    plate: '',
    placedInService: '',
    ownership: 'business',
  } as const;
  await saveVehicle(await loadMileageContext(), van);
  await setDefaultVehicle(await loadMileageContext(), van.id);
  expect(await rebuild()).toEqual(nothing);
  await archiveVehicle(await loadMileageContext(), ute);
  await change(first, `status = 'completed'`);
  await rebuild();
  const vehicles = (await log.trips()).map(({ vehicle_id }) => vehicle_id);
  expect(vehicles).toEqual([ute, ute, ute]);
});

test('a drive that counted goes once a visit on its way is ticked off', async () => {
  const day = '2024-12-28';
  const [, forgotten] = await work(3, { scheduled_date: day });
  await change(forgotten, `status = 'pending'`);
  await rebuild([day]);
  await change(forgotten, `status = 'completed'`);
  await rebuild([day]);
  expect(await drives()).toEqual([
    '5 Home Road > Client 1',
    'Client 1 > Client 2',
    'Client 2 > Client 3',
    'Client 3 > 5 Home Road',
  ]);
});

test('a further address without a place on the map is not as far as the client’s main one', async () => {
  const [job] = await work(1);
  const property = randomUUID();
  await log.sql(
    `insert into client_properties (id, user_id, client_id, address_text)
     select $1, user_id, client_id, '99 Far Road' from jobs where id = $2`,
    property,
    job,
  );
  await change(job, `property_id = '${property}'`);
  await rebuild();
  expect((await log.trips()).map(({ miles_counted }) => miles_counted)).toEqual([null, null]);
});

test.each([
  ['for new drives alone', false, ['business', 'business', 'commuting']],
  ['for earlier ones too, but for what somebody confirmed', true, ['business', 'commuting', 'commuting']],
])('another answer about home holds %s', async (_case, alsoEarlier, classes) => {
  await saveHomeOffice(await loadMileageContext(), true, true);
  await work(1);
  await rebuild();
  const [toWork] = await log.trips();
  await approveTrip(await loadMileageContext(), toWork!);
  await log.sql(`update mileage_trips set created_at = '2025-01-06'`);
  await saveHomeOffice(await loadMileageContext(), false, alsoEarlier);
  await work(1, { scheduled_date: today });
  await rebuild([yesterday, today]);
  expect((await log.trips()).slice(0, 3).map(({ classification }) => classification)).toEqual(classes);
});

test('a forgotten last visit leaves the drive home what it was before another answer for new drives', async () => {
  const [, last] = await work(2);
  await change(last, `status = 'pending'`);
  await rebuild();
  await log.sql(`update mileage_trips set created_at = '2025-01-06'`);
  await saveHomeOffice(await loadMileageContext(), true, false);
  await change(last, `status = 'completed'`);
  await rebuild();
  const classes = (await log.trips()).map(({ classification }) => classification);
  expect(classes).toEqual(['commuting', 'business', 'commuting']);
});

test('a confirmed drive counts once when a second job at its client is ticked off late', async () => {
  const [first, next] = await work(2);
  await log.sql('update jobs set sort_order = 2 where id = $1', next);
  await rebuild();
  const [, between] = await log.trips();
  await approveTrip(await loadMileageContext(), between!);
  const second = aJob({ status: 'completed', sort_order: 1 });
  await backend.insert('jobs', [second]);
  await log.sql(
    'update jobs set client_id = (select client_id from jobs where id = $1) where id = $2',
    first,
    second.id,
  );
  await rebuild();
  expect(await drives('not stale')).toEqual([
    '5 Home Road > Client 1',
    'Client 1 > Client 2',
    'Client 2 > 5 Home Road',
  ]);
});

test('members who speak different languages leave each other’s trips as they are', async () => {
  await work(1);
  await work(1, { service_type: null });
  await rebuild();
  const before = await log.trips();
  onTestFinished(() => setLookupLanguage('en'));
  setLookupLanguage('es');
  expect(await rebuild()).toEqual(nothing);
  expect(await log.trips()).toEqual(before);
  await work(1, { scheduled_date: today });
  await rebuild([today]);
  expect(await log.trips(`trip_date = '${today}'`)).toMatchObject(
    Array(2).fill({ purpose: 'Lawn mowing para Client 1' }),
  );
});

test('two rebuilds at once, or a lost answer, never make a second trip', async () => {
  await work(2);
  const writes = { method: 'POST', path: '/rest/v1/mileage_trips' };
  backend.faults.next(writes, 'lost-answer');
  expect(await rebuild()).toEqual({ ...nothing, failed: 1 });
  await log.sql('delete from mileage_trips where leg_index = 1');
  const held = backend.faults.next(writes, 'stall', { times: 2 });
  const both = [rebuild(), rebuild()];
  await vi.waitFor(() => expect(backend.faults.requests(writes)).toHaveLength(3));
  held.release();
  await Promise.all(both);
  expect(await drives()).toEqual(['5 Home Road > Client 1', 'Client 1 > Client 2', 'Client 2 > 5 Home Road']);
});

test('what a person confirms or edits while a rebuild runs stays as they left it', async () => {
  const [, second, third] = await work(4);
  await rebuild();
  const ctx = await loadMileageContext();
  const [toFirst, , toThird] = await log.trips();
  // The next rebuild removes both drives of the third job, and changes those of the first.
  await change(third, `status = 'skipped'`);
  await log.sql(`update clients set lat = lat + 0.01 where name = 'Client 1'`);
  await change(second, `service_type = 'Hedges'`);
  backend.faults.reset();
  const held = backend.faults.next({ method: 'POST', path: '/rest/v1/mileage_trips' }, 'stall');
  const rebuilding = rebuild();
  await vi.waitFor(() => expect(log.tripWrites()).toBe(1));
  const form = {
    id: '',
    date: yesterday,
    purpose: 'By the bridge',
    miles: 7,
    classification: 'business' as const,
    vehicleId: null,
    fromPoint: null,
    toPoint: null,
  };
  await editTrip(ctx, toFirst!, { ...form, fromLabel: '5 Home Road', toLabel: 'Client 1' }, String);
  await approveTrip(ctx, toThird!);
  const before = await log.trips(`edited or confirmed_at is not null`);
  held.release();

  expect(await rebuilding).toMatchObject({ failed: 0 });
  expect(before).toHaveLength(2);
  expect(await log.trips(`edited or confirmed_at is not null`)).toEqual(before);
  expect(await drives('not edited and confirmed_at is null')).toEqual([
    'Client 1 > Client 2',
    'Client 2 > Client 4',
    'Client 4 > 5 Home Road',
  ]);
});

test('a confirmed trip turns stale when its job leaves the day, comes back with it, and stays once it is kept', async () => {
  const [first] = await work(2);
  await rebuild();
  const ctx = await loadMileageContext();
  const [, between] = await log.trips();
  await approveTrip(ctx, between!);
  const isStale = async () => (await log.trips(`id = '${between!.id}'`))[0]?.stale;

  await change(first, 'archived = true');
  await rebuild();
  expect(await isStale()).toBe(true);
  expect(await drives('not stale')).toEqual(['5 Home Road > Client 2', 'Client 2 > 5 Home Road']);
  await change(first, 'archived = false');
  await rebuild();
  expect(await isStale()).toBe(false);

  await change(first, 'archived = true');
  await rebuild();
  const [stale] = await log.trips(`id = '${between!.id}'`);
  const { trip_date: date, from_label: fromLabel, to_label: toLabel, purpose, classification } = stale!;
  const form = { id: '', date, fromLabel, toLabel, purpose, classification, miles: 2.49 };
  await editTrip(ctx, stale!, { ...form, vehicleId: null, fromPoint: null, toPoint: null }, String);
  await rebuild();
  expect(await isStale()).toBe(false);
});

test('the trips of jobs that went to somebody else go, but for those that counted already', async () => {
  const jobs = await work(3, { assigned_to: crew.id });
  await rebuild();
  await log.sql(`update jobs set assigned_to = null where id = any ($1)`, jobs);
  await rebuild();
  expect(await drives(`driver_id = '${crew.id}'`)).toEqual([]);
  expect(await drives()).toHaveLength(4);

  await log.sql(`update mileage_trips set trip_date = '2024-12-30'`);
  await log.sql(`update jobs set assigned_to = $1, scheduled_date = '2024-12-30'`, crew.id);
  await rebuild(['2024-12-30']);
  // Drives from and to home never counted, so they were deleted.
  expect(await drives(`driver_id = '${owner.id}' and stale`)).toEqual([
    'Client 1 > Client 2',
    'Client 2 > Client 3',
  ]);
  expect(await drives('not stale')).toEqual(['Client 1 > Client 2', 'Client 2 > Client 3']);
});

test('a visit from before the job moved is no drive of its new day', async () => {
  const [job] = await work(1, { status: 'pending', scheduled_date: today });
  const visit = { user_id: owner.id, job_id: job!, worker_id: owner.id };
  const minutesFrom = (start: string, minutes: number) => ({
    arrived_at: start,
    departed_at: new Date(Date.parse(start) + minutes * 60_000).toISOString(),
  });
  await backend.insert('job_time_logs', [{ ...visit, ...minutesFrom('2025-01-06T00:00:00Z', 4) }]);
  await rebuild([today]);
  expect(await drives()).toEqual([]);

  // The earliest visit of the new day counts, not the earliest of all.
  await backend.insert('job_time_logs', [{ ...visit, ...minutesFrom('2025-01-07T00:00:00Z', 40) }]);
  await rebuild([today]);
  expect(await log.trips()).toMatchObject([
    { from_kind: 'start', ended_at: '2025-01-07T00:00:00+00:00' },
    { to_kind: 'end', started_at: '2025-01-07T00:40:00+00:00' },
  ]);
});

test('the drive to a visit that is done ahead is one of the day on which it was done', async () => {
  await work(2);
  await log.sql(
    `update jobs set scheduled_date = $1, completed_at = '2025-01-06T04:00Z' where sort_order = 1`,
    today,
  );
  await rebuild([yesterday, today]);
  expect(await drives(`trip_date = '${yesterday}'`)).toEqual([
    '5 Home Road > Client 1',
    'Client 1 > Client 2',
    'Client 2 > 5 Home Road',
  ]);
  expect(await drives(`trip_date = '${today}'`)).toEqual([]);
});

test('a drive that is added by hand while its road is looked up counts once', async () => {
  await work(2);
  const held = backend.faults.next({ path: '/functions/v1/mileage-distances' }, 'stall');
  const rebuilding = rebuild();
  await vi.waitFor(() => expect(log.roadRequests()).toBe(1));
  const places = { from_label: 'Client 1', to_label: 'Client 2' };
  await backend.insert('mileage_trips', [aTrip({ ...places, source: 'manual', method: 'manual' })]);
  held.release();
  expect(await rebuilding).toEqual({ ...nothing, written: 2 });
  expect(await drives()).toHaveLength(3);
});

test('a drive that was added by hand, or edited, is neither added nor looked up again', async () => {
  await work(2);
  const places = { from_label: 'Client 2', to_label: '5 home road' };
  await backend.insert('mileage_trips', [aTrip({ ...places, source: 'manual', method: 'manual' })]);
  await rebuild();
  expect(await drives(`source = 'auto'`)).toEqual(['5 Home Road > Client 1', 'Client 1 > Client 2']);
  // As if the user had typed the place again
  await log.sql(
    `update mileage_trips set edited = true, from_lat = null, from_lng = null where leg_index = 1`,
  );
  backend.faults.reset();
  expect(await rebuild()).toEqual(nothing);
  expect(log.roadRequests()).toBe(0);
});

test("the owner's recording counts, and waits for a look while the road is unknown", async () => {
  const [from, to] = await work(2);
  const leg = { date: yesterday, fromRef: from!, toRef: to!, metres: 4100 };
  vi.spyOn(logger, 'logEvent').mockReturnValue();
  backend.faults.next({ path: '/functions/v1/mileage-distances' }, { status: 503 });
  await rebuild([yesterday], [leg]);
  const recorded = { method: 'recorded', miles_recorded: 2.55, miles_counted: 2.55 };
  const between = async () => (await log.trips('leg_index = 1'))[0];
  expect(await between()).toMatchObject({ ...recorded, miles_lookup: null, missed_fence: true });
  await rebuild([yesterday], [leg]);
  expect(await between()).toMatchObject({ ...recorded, miles_lookup: 2.49, missed_fence: false });

  // Another phone knows nothing of the recording, and leaves it.
  await log.signIn('office');
  expect(await rebuild()).toEqual(nothing);
});

test('in the background only own drives are built, without roads, and none is taken away', async () => {
  const [, second] = await work(2);
  await work(2, { assigned_to: crew.id });
  const background = { background: true };
  expect(await rebuild([yesterday], [], background)).toEqual({ ...nothing, written: 3 });
  expect(await log.trips()).toMatchObject(Array(3).fill({ driver_id: owner.id, miles_counted: null }));
  expect(log.roadRequests()).toBe(0);

  await change(second, `status = 'skipped'`);
  expect(await rebuild([yesterday], [], background)).toEqual({ ...nothing, failed: 1 });
  expect(await drives()).toHaveLength(3);

  backend.faults.next({ path: '/rest/v1/rpc/get_job_time_visits' }, { status: 503 });
  await expect(rebuild([yesterday], [], background)).rejects.toThrow();
  const assertCurrent = () => {
    if (backend.faults.requests({ path: '/rest/v1/jobs' }).length) throw new Error('time is up');
  };
  backend.faults.reset();
  await expect(rebuild([yesterday], [], { ...background, assertCurrent })).rejects.toThrow('time is up');
  expect(log.tripWrites()).toBe(0);
});
