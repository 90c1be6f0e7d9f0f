import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { setClock } from '../../../../tests/support/clock.ts';
import { crewPhone } from '../../../../tests/support/crewDay.ts';
import { MONDAY, TUESDAY, until } from '../../../../tests/support/homeDay.ts';
import { setOnline } from '../../../../tests/support/network.ts';
import { people } from '../../../../tests/support/people.ts';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { storage } from '@/platform/storage';

const CLOCK_IN = { method: 'POST', path: '/rest/v1/time_entries' };
const CLOCK_OUT = { path: '/rest/v1/rpc/crew_clock_out' };
const NOTICE = { path: /send-push-notification/ };

const backend = freshBackend();
const phone = crewPhone(backend);
const { owner, crew } = people;

const shifts = () => phone.sql('select clock_in, clock_out, source, auto_clock_out from time_entries');
const noticesSent = () => backend.faults.requests(NOTICE).length;
const at = (time: string) => new Date(`${MONDAY}T${time}+10:00`);

test('a shift is clocked in and out, and the owner told, by the clocks of the business', async () => {
  setClock(`${MONDAY}T09:40[Australia/Brisbane]`, 'Australia/Perth');
  await phone.sql("update profiles set push_token = 'ExponentPushToken[owner]' where id = $1", owner.id);
  await phone.book('Abe', { status: 'completed' });
  await phone.book('Bea', { status: 'skipped' });
  await phone.book('Cal');
  const run = await phone.open();
  await run.clock.clockIn(MONDAY);
  setClock(`${MONDAY}T11:45[Australia/Brisbane]`, 'Australia/Perth');
  await run.clock.clockOut(MONDAY);
  expect(await shifts()).toEqual([
    { clock_in: at('09:40'), clock_out: at('11:45'), source: 'crew', auto_clock_out: false },
  ]);
  expect(phone.toasts).toEqual(['Time: 2h 5m\nJobs: 1 completed, 1 skipped']);
  const notices = () => backend.regions.AU.outbox.list().map(({ body }) => body);
  await until(() =>
    expect(notices().toSorted()).toEqual(['2h 5m shift — 1/3 jobs', 'Shift started at 9:40 am']),
  );
});

test.each(['cut', 'lost-answer'] as const)(
  'without an answer (%s) the shift arrives later, and once',
  async (fault) => {
    const run = await phone.open();
    const shownEnd = () => new Date(run.store.get().entry?.clock_out ?? 0);
    backend.faults.next(CLOCK_IN, fault);
    await run.clock.clockIn(MONDAY);
    setClock(`${MONDAY}T12:40[Australia/Brisbane]`);
    backend.faults.next(CLOCK_OUT, fault);
    await run.clock.clockOut(MONDAY);
    expect(shownEnd()).toEqual(at('12:40'));
    await run.fetchData();
    expect(shownEnd()).toEqual(at('12:40'));
    await syncOfflineActions();
    expect(await shifts()).toEqual([
      expect.objectContaining({ clock_in: at('09:40'), clock_out: at('12:40') }),
    ]);
  },
);

test.each([
  ['until midnight is past', '14:00', '00:30', false],
  ['overnight, while the question whether to clock out is open', '07:00', '07:10', true],
])('a shift that goes on %s', async (_case, begins, ends, isGuess) => {
  const run = await phone.open();
  setClock(`${MONDAY}T${begins}[Australia/Brisbane]`);
  await run.clock.clockIn(MONDAY);
  setClock(`${TUESDAY}T${ends}[Australia/Brisbane]`);
  backend.faults.next(CLOCK_OUT, 'cut');
  await run.clock.clockOut(MONDAY);
  const clock_out = isGuess ? at('17:00') : new Date(`${TUESDAY}T${ends}+10:00`);
  const shown = () => run.store.get().entry;
  await run.fetchData();
  expect([new Date(shown()?.clock_out ?? 0), shown()?.auto_clock_out]).toEqual([clock_out, isGuess]);
  await syncOfflineActions();
  expect(await shifts()).toMatchObject([{ clock_out, auto_clock_out: isGuess }]);
});

test('a shift that the automatic clock has begun and ended is taken over', async () => {
  const run = await phone.open();
  const shift = { business_id: owner.id, user_id: crew.id, scheduled_date: MONDAY, source: 'auto' } as const;
  const times = { clock_in: at('07:00').toISOString(), clock_out: at('09:00').toISOString() };
  await backend.insert('time_entries', [{ ...shift, ...times, auto_clock_out: true }]);
  await run.clock.clockIn(MONDAY);
  expect(run.store.get().entry).toMatchObject({ source: 'auto', auto_clock_out: true });
  expect(noticesSent()).toBe(0);

  await run.clock.clockOut(MONDAY);
  expect(await shifts()).toEqual([
    { clock_in: at('07:00'), clock_out: at('09:40'), source: 'auto', auto_clock_out: false },
  ]);
});

test('a region whose database lags behind takes a shift too, and its end once it is up to date', async () => {
  const run = await phone.open();
  const noColumn = { code: 'PGRST204', message: "Could not find the 'source' column of 'time_entries'" };
  backend.faults.next(CLOCK_IN, { status: 400, body: noColumn });
  await run.clock.clockIn(MONDAY);
  expect(await shifts()).toEqual([expect.objectContaining({ clock_in: at('09:40') })]);

  setClock(`${MONDAY}T12:40[Australia/Brisbane]`);
  backend.faults.next(CLOCK_OUT, { status: 404, body: { code: 'PGRST202', message: 'No such function' } });
  await run.clock.clockOut(MONDAY);
  expect(new Date(run.store.get().entry?.clock_out ?? 0)).toEqual(at('12:40'));
  await syncOfflineActions();
  expect(await shifts()).toEqual([expect.objectContaining({ clock_out: at('12:40') })]);
});

test('a phone that can keep nothing more says so, and shows the shift as it was', async () => {
  const run = await phone.open();
  const isFull = () =>
    vi.spyOn(storage, 'set').mockImplementation(async (key) => {
      if (key.startsWith('tavrel_pending')) throw new Error('full');
    });
  setOnline(false);
  backend.faults.next(CLOCK_IN, 'cut');
  const full = isFull();
  await run.clock.clockIn(MONDAY);
  full.mockRestore();
  expect(run.store.get().entry).toBeNull();
  expect(phone.toasts).toEqual(["Couldn't save this change for later. Please try again."]);

  setOnline(true);
  await run.clock.clockIn(MONDAY);
  backend.faults.next(CLOCK_OUT, 'cut');
  isFull();
  await run.clock.clockOut(MONDAY);
  vi.mocked(storage.set).mockRestore();
  expect(run.store.get().entry).toMatchObject({ clock_out: null });
  expect(phone.toasts).toHaveLength(2);
});

test.each(['at once', 'after a weak signal'])(
  'a clock-in on a day yet to come is refused in words %s',
  async (when) => {
    const run = await phone.open();
    if (when !== 'at once') backend.faults.next(CLOCK_IN, 'cut');
    const refusal = { code: '22023', message: 'hours_phone_date_ahead' };
    backend.faults.next(CLOCK_IN, { status: 400, body: refusal }, { times: 3 });
    await run.clock.clockIn(MONDAY);
    for (let i = 0; i < 3; i++) await syncOfflineActions();
    await run.fetchData();
    expect(run.store.get().entry).toBeNull();
    expect(phone.toasts).toEqual([expect.stringMatching(/^Your phone's date is wrong/)]);
  },
);

test('a shift can be ended while its beginning is still on the way', async () => {
  const run = await phone.open();
  const stalled = backend.faults.next(CLOCK_IN, 'stall');
  const clockIn = run.clock.clockIn(MONDAY);
  await until(() => expect(backend.faults.requests(CLOCK_IN)).toHaveLength(1));
  setClock(`${MONDAY}T09:41[Australia/Brisbane]`);
  const clockOuts = [run.clock.clockOut(MONDAY), run.clock.clockOut(MONDAY)];
  const ended = { clock_out: at('09:41').toISOString() };
  expect(run.store.get().entry).toMatchObject(ended);

  // The app is killed, and opened again.
  phone.mount();
  await until(async () => expect(await getQueue()).toHaveLength(2));

  stalled.release();
  await clockIn;
  expect(run.store.get().entry).toMatchObject(ended);
  await Promise.all(clockOuts);
  await syncOfflineActions();
  expect(await shifts()).toEqual([
    expect.objectContaining({ clock_in: at('09:40'), clock_out: at('09:41') }),
  ]);
  expect(phone.toasts).toHaveLength(1);
});

test('a clock-out outlasts an app that is killed, and a member who signs out, while it is on the way', async () => {
  const run = await phone.open();
  await run.clock.clockIn(MONDAY);
  setClock(`${MONDAY}T12:40[Australia/Brisbane]`);
  const stalled = backend.faults.next(CLOCK_OUT, 'stall');
  const clockOut = run.clock.clockOut(MONDAY);
  await until(() => expect(backend.faults.requests(CLOCK_OUT)).toHaveLength(1));
  await phone.signIn('office');
  backend.faults.reset();
  stalled.release();
  await clockOut;
  expect(phone.toasts).toEqual([]);
  await syncOfflineActions();
  expect(await shifts()).toEqual([expect.objectContaining({ clock_out: null })]);

  await phone.signIn('crew');
  setClock(`${MONDAY}T17:00[Australia/Brisbane]`);
  await phone.open();
  await syncOfflineActions();
  expect(await shifts()).toEqual([expect.objectContaining({ clock_out: at('12:40') })]);
});
