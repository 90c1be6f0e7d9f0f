import { expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { crewPhone } from '../../../tests/support/crewDay.ts';
import { JOB_WRITE, JOBS_READ, MONDAY, TUESDAY, until } from '../../../tests/support/homeDay.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { people } from '../../../tests/support/people.ts';
import { getClient } from '@/core/backend/state';
import { getCachedCountry, setCachedCountry } from '@/core/identity';
import { authEvents } from '@/core/session';
import { syncOfflineActions } from '@/core/offline/replay';
import { writeJob } from '@/jobs/writes/writeJob';
import { chatNumber } from '@/messaging/chatNumber';
import { randomUuid } from '@/platform/uuid';

const PIN_READ = { method: 'GET', path: '/rest/v1/business_members' };
const SHIFT_READ = { method: 'GET', path: '/rest/v1/time_entries' };

const backend = freshBackend();
const phone = crewPhone(backend);
const { crew, office } = people;

const setPin = (hash: string) =>
  phone.sql('update business_members set clock_pin_hash = $1 where user_id = $2', hash, crew.id);

test('a run has the jobs that the member leads or helps with on that day', async () => {
  await phone.book('Bea', { sort_order: 2, helper_id: crew.id, assigned_to: office.id, duration_minutes: 0 });
  await phone.book('Abe', { sort_order: 1, status: 'completed' });
  await phone.book('Cal', { sort_order: 3, status: 'washed_out' });
  await phone.book('Others', { assigned_to: office.id, status: 'completed' });
  await phone.book('Gone', { archived: true });
  await phone.book('Tomorrow', { scheduled_date: TUESDAY });

  const run = await phone.open();
  expect(run.listed()).toEqual(['Abe completed', 'Bea pending', 'Cal washed_out']);
  expect(run.store.get()).toMatchObject({ isOffline: false, othersDoneCount: 1, hasTeam: false });
  expect(run.store.get().jobs[1]).toMatchObject({
    address: 'Bea’s place',
    duration_minutes: 30,
    isHelperOnly: true,
  });
});

test.each([
  ['crew', 'Big dog'],
  ['owner', 'Price: $45; Big dog'],
] as const)('on a phone of the %s, clients’ notes are "%s", also in its copy', async (who, notes) => {
  await phone.signIn(who);
  await phone.book('Abe', { assigned_to: people[who].id });
  await phone.sql("update clients set notes = 'Price: $45; Big dog'");
  const shown = [{ client_instructions: notes }];
  expect((await phone.open()).store.get().jobs).toMatchObject(shown);
  setOnline(false);
  expect((await phone.open()).store.get()).toMatchObject({ isOffline: true, jobs: shown });
});

test('the phone learns the country in which clients are called and texted', async () => {
  setCachedCountry(null);
  const run = await phone.open();
  expect(run.store.get().zone).toBe('Australia/Brisbane');
  expect(chatNumber('0412 555 301', getCachedCountry())).toBe('61412555301');
});

test('who was deactivated while the run is open gets another role, and who was deleted is signed out', async () => {
  const run = await phone.open();
  const setActive = (isActive: boolean) =>
    phone.sql('update business_members set is_active = $1 where user_id = $2', isActive, crew.id);
  await setActive(false);
  const signOut = vi.fn();
  authEvents.onAuthFailure(signOut);
  onTestFinished(async () => {
    authEvents.removeHandler();
    await setActive(true);
  });
  const events: string[] = [];
  const { data } = getClient().auth.onAuthStateChange((event) => void events.push(event));
  onTestFinished(() => data.subscription.unsubscribe());
  await run.fetchData();
  await until(() => expect(events).toContain('TOKEN_REFRESHED'));
  expect(signOut).not.toHaveBeenCalled();

  // Deleting an account ends its sessions.
  await phone.sql('delete from auth.sessions where user_id = $1', crew.id);
  await run.fetchData();
  await until(() => expect(signOut).toHaveBeenCalled());
});

test('of two jobs in one place the one booked first comes first, as the owner sees it', async () => {
  const [first, second] = [randomUuid(), randomUuid()].sort();
  await phone.book('Later', { id: first, created_at: '2025-04-02T00:00:00Z' });
  await phone.book('Sooner', { id: second, created_at: '2025-04-01T00:00:00Z' });
  expect((await phone.open()).listed()).toEqual(['Sooner pending', 'Later pending']);
});

test('jobs that were finished offline stay finished while their changes are on the way', async () => {
  const ids = [await phone.book('Abe'), await phone.book('Bea'), await phone.book('Cal')];
  const run = await phone.open();
  const seen = new Set<string>();
  const done = { status: 'completed', completed_at: '2025-04-07T00:00:00Z' } as const;

  setOnline(false);
  for (const id of ids) {
    const shown = run.store.showChange(new Map([[id, done]]));
    await writeJob({ id, patch: done, known: run.store.findRow(id)?.updated_at });
    shown.settle();
  }
  run.store.subscribe(() => seen.add(run.listed().join()));
  await run.fetchData();
  expect(run.store.get().isOffline).toBe(true);

  setOnline(true);
  const replay = backend.faults.next(JOB_WRITE, 'stall');
  const sync = syncOfflineActions();
  await run.fetchData();
  replay.release();
  await sync;
  await run.fetchData();
  expect([...seen]).toEqual(['Abe completed,Bea completed,Cal completed']);
  expect(run.store.get().isOffline).toBe(false);
});

test('a tap during a load outlasts that load’s older answer', async () => {
  const id = await phone.book('Abe');
  const run = await phone.open();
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

test('without a network the run is there with its clients, the shift and the PIN, and so is that of the next day', async () => {
  await setPin('f'.repeat(64));
  await phone.book('Abe');
  await phone.book('Tomorrow', { scheduled_date: TUESDAY });
  const first = await phone.open();
  await first.clock.clockIn(MONDAY);
  await first.fetchData();

  setOnline(false);
  const run = phone.mount();
  await until(() => expect(run.listed()).toEqual(['Abe pending']));
  await run.loaded();
  expect(run.store.get()).toMatchObject({
    isOffline: true,
    pinHash: 'f'.repeat(64),
    entry: { scheduled_date: MONDAY, clock_out: null },
    jobs: [{ address: 'Abe’s place' }],
  });

  run.view(TUESDAY);
  await until(() => expect(run.listed()).toEqual(['Tomorrow pending']));
});

test('a PIN that can’t be read is still asked for', async () => {
  await setPin('f'.repeat(64));
  await phone.open();
  backend.faults.next(PIN_READ, { status: 400, body: { code: '42501', message: 'no' } }, { times: Infinity });
  expect((await phone.open()).store.get().pinHash).toBe('f'.repeat(64));
  setOnline(false);
  expect((await phone.open()).store.get().pinHash).toBe('f'.repeat(64));
});

test('the owner’s changes to a shift count as soon as the phone has nothing of it left to send', async () => {
  const run = await phone.open();
  await run.clock.clockIn(MONDAY);
  await run.clock.clockOut(MONDAY);
  expect(run.store.get().entry?.clock_out).toBeTruthy();

  await phone.sql('update time_entries set clock_out = null');
  await run.fetchData();
  expect(run.store.get().entry?.clock_out).toBeNull();
  await phone.sql('delete from time_entries');
  await run.fetchData();
  expect(run.store.get().entry).toBeNull();
  setOnline(false);
  expect((await phone.open()).store.get().entry).toBeNull();
});

test('a shift that can’t be read is shown as the phone knows it', async () => {
  const run = await phone.open();
  await run.clock.clockIn(MONDAY);
  backend.faults.next(SHIFT_READ, { status: 500 }, { times: Infinity });
  await run.fetchData();
  expect(run.store.get().entry).toMatchObject({ scheduled_date: MONDAY });
});

test('a day that is left during its load never shows under another name', async () => {
  await phone.book('Abe');
  await phone.book('Bea', { scheduled_date: TUESDAY });
  const run = await phone.open();
  const days = new Set<string>();
  run.store.subscribe(() => days.add([run.store.get().day, ...run.listed()].join(' ')));
  const read = backend.faults.next(JOBS_READ, 'stall');
  void run.fetchData();
  run.view(TUESDAY);
  run.view(MONDAY);
  run.view(TUESDAY);
  read.release();
  await until(() => expect(run.listed()).toEqual(['Bea pending']));
  await run.loaded();
  expect([...days].filter((day) => /08 Abe|07 Bea/.test(day))).toEqual([]);
});
