import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { offlinePhone } from '../../../tests/support/offlinePhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import type { Row } from '@/core/database';
import { syncOfflineActions } from '@/core/offline/replay';
import { writeJob } from '@/jobs/writes/writeJob';
import { createShiftClock } from './clock/shiftClock';
import { createCrewLoader } from './crewLoader';
import { createCrewStore } from './crewStore';

const MONDAY = '2025-04-07';
const TUESDAY = '2025-04-08';
const JOBS_READ = { method: 'GET', path: '/rest/v1/jobs' };
const SHIFTS = '/rest/v1/time_entries';
const PIN_READ = { method: 'GET', path: '/rest/v1/business_members' };

const backend = freshBackend();
const phone = offlinePhone(backend);
const { owner, crew, office } = people;
const sql = (text: string, ...values: unknown[]) => backend.regions.AU.db.query(text, values);
const until = <T>(check: () => T) => vi.waitFor(check, { timeout: 10_000, interval: 10 });

beforeEach(async () => {
  setClock(`${MONDAY}T09:40[Australia/Brisbane]`);
  setOnline(true);
  await sql('truncate jobs, time_entries cascade');
  await sql("update profiles set tzid = 'Australia/Brisbane' where id = $1", owner.id);
  await sql('update business_members set clock_pin_hash = null');
  await phone.signIn('crew');
});

/** A job of Monday that the member leads. */
async function book(name: string, fields: Partial<Row<'jobs'>> = {}): Promise<string> {
  const client = aClient({ name, address_text: `${name}’s place`, lat: 1, lng: 1 });
  const job = aJob({ client_id: client.id, scheduled_date: MONDAY, assigned_to: crew.id, ...fields });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [job]);
  return job.id;
}

function mount() {
  const store = createCrewStore(MONDAY, crew.id);
  const clock = createShiftClock(store);
  const loader = createCrewLoader(store, clock);
  onTestFinished(loader.open());
  loader.view(MONDAY);
  return {
    store,
    clock,
    ...loader,
    loaded: () => until(() => expect(store.get().isLoading).toBe(false)),
    states: () => store.get().jobs.map(({ clientName, status }) => `${clientName} ${status}`),
  };
}

async function open() {
  const run = mount();
  await run.loaded();
  return run;
}

test('a run has the jobs that the member leads or helps with on that day', async () => {
  await book('Bea', { sort_order: 2, helper_id: crew.id, assigned_to: office.id, duration_minutes: 0 });
  await book('Abe', { sort_order: 1, status: 'completed' });
  await book('Cal', { sort_order: 3, status: 'washed_out' });
  await book('Others', { assigned_to: office.id, status: 'completed' });
  await book('Gone', { archived: true });
  await book('Tomorrow', { scheduled_date: TUESDAY });

  const run = await open();
  expect(run.states()).toEqual(['Abe completed', 'Bea pending', 'Cal washed_out']);
  expect(run.store.get()).toMatchObject({ isOffline: false, businessDoneCount: 2, hasTeam: false });
  expect(run.store.get().jobs[1]).toMatchObject({
    address: 'Bea’s place',
    duration_minutes: 30,
    isHelperOnly: true,
  });
});

test('jobs that were finished offline stay finished while their changes are on the way', async () => {
  const ids = [await book('Abe'), await book('Bea'), await book('Cal')];
  const run = await open();
  const seen = new Set<string>();
  const done = { status: 'completed', completed_at: '2025-04-07T00:00:00Z' } as const;

  setOnline(false);
  for (const id of ids) {
    const shown = run.store.showChange(new Map([[id, done]]));
    await writeJob({ id, patch: done, known: run.store.findRow(id)?.updated_at });
    shown.settle();
  }
  run.store.subscribe(() => seen.add(run.states().join()));
  await run.fetchData();
  expect(run.store.get().isOffline).toBe(true);

  setOnline(true);
  const replay = backend.faults.next({ method: 'PATCH', path: '/rest/v1/jobs' }, 'stall');
  const sync = syncOfflineActions();
  await run.fetchData();
  replay.release();
  await sync;
  await run.fetchData();
  expect([...seen]).toEqual(['Abe completed,Bea completed,Cal completed']);
  expect(run.store.get().isOffline).toBe(false);
});

test('a tap during a load outlasts that load’s older answer', async () => {
  const id = await book('Abe');
  const run = await open();
  const read = backend.faults.next(JOBS_READ, 'late-answer');
  const load = run.fetchData();
  await until(() => expect(backend.faults.requests(JOBS_READ)).toHaveLength(2));
  const patch = { started_at: '2025-04-07T00:00:00+00:00' };
  const shown = run.store.showChange(new Map([[id, patch]]));
  await writeJob({ id, patch });
  shown.settle();
  read.release();
  await load;
  expect(run.store.findJob(id)).toMatchObject(patch);
});

test('without a network the run is there with its clients, the shift and the PIN', async () => {
  await sql('update business_members set clock_pin_hash = $1 where user_id = $2', 'f'.repeat(64), crew.id);
  await book('Abe');
  await book('Tomorrow', { scheduled_date: TUESDAY });
  const first = await open();
  await first.clock.clockIn(MONDAY);
  await first.fetchData();

  setOnline(false);
  const run = mount();
  await until(() => expect(run.states()).toEqual(['Abe pending']));
  await run.loaded();
  expect(run.store.get()).toMatchObject({
    isOffline: true,
    pinHash: 'f'.repeat(64),
    entry: { scheduled_date: MONDAY, clock_out: null },
    jobs: [{ address: 'Abe’s place' }],
  });
});

test('a PIN that can’t be read is still asked for', async () => {
  await sql('update business_members set clock_pin_hash = $1 where user_id = $2', 'f'.repeat(64), crew.id);
  await open();
  backend.faults.next(PIN_READ, { status: 400, body: { code: '42501', message: 'no' } }, { times: Infinity });
  expect((await open()).store.get().pinHash).toBe('f'.repeat(64));
  setOnline(false);
  expect((await open()).store.get().pinHash).toBe('f'.repeat(64));
});

test('the owner’s changes to a shift count as soon as the phone has nothing of it left to send', async () => {
  const run = await open();
  await run.clock.clockIn(MONDAY);
  await run.clock.clockOut(MONDAY);
  expect(run.store.get().entry?.clock_out).toBeTruthy();

  await sql('update time_entries set clock_out = null');
  await run.fetchData();
  expect(run.store.get().entry?.clock_out).toBeNull();
  await sql('delete from time_entries');
  await run.fetchData();
  expect(run.store.get().entry).toBeNull();
  setOnline(false);
  expect((await open()).store.get().entry).toBeNull();
});

test('a shift that can’t be read is shown as the phone knows it', async () => {
  const run = await open();
  await run.clock.clockIn(MONDAY);
  backend.faults.next({ method: 'GET', path: SHIFTS }, { status: 500 }, { times: Infinity });
  await run.fetchData();
  expect(run.store.get().entry).toMatchObject({ scheduled_date: MONDAY });
});

test('a day that is left during its load never shows under another name', async () => {
  await book('Abe');
  await book('Bea', { scheduled_date: TUESDAY });
  const run = await open();
  const days = new Set<string>();
  run.store.subscribe(() => days.add([run.store.get().day, ...run.states()].join(' ')));
  const read = backend.faults.next(JOBS_READ, 'stall');
  void run.fetchData();
  run.view(TUESDAY);
  run.view(MONDAY);
  run.view(TUESDAY);
  read.release();
  await until(() => expect(run.states()).toEqual(['Bea pending']));
  await run.loaded();
  expect([...days].filter((day) => /08 Abe|07 Bea/.test(day))).toEqual([]);
});
