import { movePhoneTo } from '../../../tests/support/browserPlace.ts';
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { Row } from '../../../local/rows.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { crewPhone } from '../../../tests/support/crewDay.ts';
import { JOBS_READ, MONDAY, TUESDAY, until } from '../../../tests/support/homeDay.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { people } from '../../../tests/support/people.ts';
import { anInvoice, aSeasonalPlan } from '../../../tests/support/records.ts';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedDisplayName } from '@/core/identity';
import { mergeServerJobs } from '@/core/offline/caches';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { backgroundLocation } from '@/platform/backgroundLocation';
import { fences } from '@/platform/fences';
import type { JobCardCallbacks } from '@/run/cards/jobCard/types';
import { autoTimerSignOut, refreshAutoTimer, setAutoTimerEnabled } from '@/timer/autoTimer';
import { FENCE_TASK } from '@/timer/fences/registration';
import { distinctSortOrders } from './runActions';
import { useCrewActions } from './useCrewActions';

type Job = Row<'jobs'>;

const NOW = '2025-04-06T23:40:00+00:00';
const NINE = '2025-04-06T23:00:00+00:00';
const NINE_TWENTY = '2025-04-06T23:20:00+00:00';
const FIVE = { started_at: NINE, completed_at: '2025-04-07T07:00:00+00:00' };

const backend = freshBackend();
const phone = crewPhone(backend);
const { owner, office, crew } = people;
const changed = t('phase3.bookingChanged');

beforeEach(async () => {
  await phone.sql("update profiles set push_token = 'ExponentPushToken[owner]' where id = $1", owner.id);
  toldBefore = backend.regions.AU.outbox.list().length;
  setCachedDisplayName('Cora');
});
afterEach(cleanup);

const book = (fields?: Partial<Job>) => phone.book('Ada', fields);

/** Opens the member's run, and waits for its first load. */
async function open() {
  const { store, fetchData: reload } = await phone.open();
  const requestClockIn = vi.fn();
  const day = { store, reload, getToday: () => MONDAY, requestClockIn };
  const { result } = renderHook(() => useCrewActions(day));
  return {
    store,
    requestClockIn,
    reload,
    get actions() {
      return result.current;
    },
    job: (id: string) => store.findJob(id),
    tap(id: string, button: keyof JobCardCallbacks, text = '') {
      const press = result.current.callbacksOf(store.findJob(id)!)[button] as (text: string) => void;
      act(() => press(text));
    },
  };
}

/** Brings the signal back. All waiting changes must arrive, without an error message. */
async function reconnect() {
  setOnline(true);
  await syncOfflineActions();
  expect(await getQueue()).toEqual([]);
  expect(phone.toasts).toEqual([]);
}

/** What the owner's phone was told in this test. */
function notices(): string[] {
  const messages = backend.regions.AU.outbox.list();
  return messages.slice(0, messages.length - toldBefore).map(({ subject, body }) => `${subject}: ${body}`);
}
let toldBefore = 0;

test('a job that is started online and finished without signal keeps both times', async () => {
  const id = await book();
  const run = await open();
  run.tap(id, 'onStart');
  await until(async () => expect(await phone.read(id)).toMatchObject({ started_at: NOW }));
  setOnline(false);
  setClock(`${MONDAY}T10:10[Australia/Brisbane]`);
  run.tap(id, 'onCompleteDone');
  await until(async () => expect(await getQueue()).toHaveLength(1));
  await reconnect();
  expect(await phone.read(id)).toMatchObject({
    status: 'completed',
    started_at: NOW,
    completed_at: '2025-04-07T00:10:00+00:00',
  });
});

test('a start completes the job that the member runs, not one that they help with or that moved to today', async () => {
  const [moved, helped, own, next] = [
    await book({ started_at: '2025-04-03T23:00:00+00:00', sort_order: 0 }), // started last Friday, then moved to today
    await book({ started_at: NINE, assigned_to: office.id, helper_id: crew.id, sort_order: 1 }),
    await book({ started_at: NINE, sort_order: 2 }),
    await book({ started_at: NINE, completed_at: NINE_TWENTY, sort_order: 3 }),
  ];
  const run = await open();
  run.tap(next, 'onStart');
  await until(async () =>
    expect(await Promise.all([moved, helped, own, next].map(phone.read))).toMatchObject([
      { status: 'pending', completed_at: null },
      { status: 'pending', completed_at: null },
      { status: 'completed', completed_at: NOW },
      { status: 'pending', started_at: NOW, completed_at: null },
    ]),
  );
});

describe('on an older list', () => {
  test.each<[string, keyof JobCardCallbacks, Partial<Job>]>([
    ['a job that is done', 'onSkip', { status: 'completed', completed_at: NINE }],
    ['a job that was moved', 'onSkip', { scheduled_date: '2025-04-10' }],
    ['a job that is done', 'onStart', { status: 'completed', completed_at: NINE }],
    ['a job that was given to somebody else', 'onNotesChange', { assigned_to: office.id }],
  ])('%s: %s changes nothing', async (_which, button, change) => {
    const id = await book();
    const run = await open();
    await phone.elsewhere(id, change);
    const before = await phone.read(id);
    run.tap(id, button, 'Weather');
    await until(() => expect(phone.toasts).toEqual([changed]));
    await run.reload();
    expect(await phone.read(id)).toEqual(before);
    expect(notices()).toEqual([]);
  });

  test('a job that is done: Done changes nothing, and there is nothing to tell', async () => {
    const id = await book();
    const run = await open();
    await phone.elsewhere(id, { status: 'completed', completed_at: NINE });
    const before = await phone.read(id);
    run.tap(id, 'onCompleteDone');
    await until(() => expect(backend.faults.requests({ path: /complete_job/ })).toHaveLength(1));
    await run.reload();
    expect(await phone.read(id)).toEqual(before);
    expect([phone.toasts, notices()]).toEqual([[], []]);
  });

  test('a job that was moved and given to somebody else is done by who says so, on its day', async () => {
    const id = await book();
    const run = await open();
    const { scheduled_date, assigned_to } = await phone.read(id);
    await phone.elsewhere(id, { assigned_to: office.id, scheduled_date: '2025-04-10' });
    run.tap(id, 'onCompleteDone');
    await until(async () =>
      expect(await phone.read(id)).toMatchObject({ status: 'completed', scheduled_date, assigned_to }),
    );
    await run.reload();
    expect(phone.toasts).toEqual([]);
  });

  test('of two who work on a job, the first one’s start counts', async () => {
    const id = await book({ assigned_to: office.id, helper_id: crew.id });
    const run = await open();
    await phone.elsewhere(id, { started_at: NINE });
    run.tap(id, 'onStart');
    await until(() => expect(run.job(id)).toMatchObject({ started_at: NINE }));
    expect(await phone.read(id)).toMatchObject({ started_at: NINE });
    expect(phone.toasts).toEqual([]);
  });

  test.each([
    ['mine', 0, 'Bins go out'],
    ['a colleague’s', 1, 'Key under the pot'],
    ['mine, without a signal', 0, 'Bins go out'],
  ])('of two notes the member keeps %s', async (whose, choice, notes) => {
    const id = await book();
    const run = await open();
    await phone.elsewhere(id, { notes: 'Key under the pot' });
    if (whose.endsWith('signal')) {
      await mergeServerJobs([await phone.read(id)]);
      setOnline(false);
      backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
    }
    const ask = vi.fn(async () => choice);
    __registerDialogHost(ask);
    run.tap(id, 'onNotesChange', 'Bins go out');
    await until(() => expect(ask).toHaveBeenCalledOnce());
    if (whose.endsWith('signal')) {
      await until(async () => expect(await getQueue()).toHaveLength(1));
      backend.faults.reset();
      await reconnect();
    }
    await until(async () => expect(await phone.read(id)).toMatchObject({ notes }));
    await until(() => expect(run.job(id)).toMatchObject({ notes }));
    expect(phone.toasts).toEqual([]);
  });

  test('skipping the rest leaves alone what was done, moved or given away, and reports what it skipped', async () => {
    const [done, given, moved, running, stopped, paid, helped] = [
      await book(),
      await book(),
      await book(),
      await book({ started_at: NINE }),
      await book({ started_at: NINE, completed_at: NINE_TWENTY }),
      await book({ payment_status: 'paid' }),
      await book({ assigned_to: office.id, helper_id: crew.id }),
    ];
    const run = await open();
    await phone.elsewhere(done, { status: 'completed', completed_at: NINE });
    await phone.elsewhere(given, { assigned_to: office.id });
    await phone.elsewhere(moved, { scheduled_date: '2025-04-10' });
    run.actions.skipRemaining('  Flooded ');
    await until(() => expect(notices()).toEqual(['Cora skipped 3 remaining jobs: Reason: Flooded']));

    const skipped = { status: 'skipped', skip_reason: 'Flooded' };
    expect(
      await Promise.all([done, given, moved, running, stopped, paid, helped].map(phone.read)),
    ).toMatchObject([
      { status: 'completed', completed_at: NINE },
      { status: 'pending' },
      { status: 'pending' },
      { ...skipped, completed_at: NOW },
      { ...skipped, completed_at: NINE_TWENTY },
      { ...skipped, payment_status: 'paid' },
      { status: 'pending' },
    ]);
    expect(phone.toasts).toEqual([changed]);
  });
});

test('the rest is skipped without signal too', async () => {
  const [running, untouched] = [await book({ started_at: NINE }), await book()];
  const run = await open();
  setOnline(false);
  run.actions.skipRemaining('');
  await until(async () => expect(await getQueue()).toHaveLength(2));
  await reconnect();
  expect(await Promise.all([running, untouched].map(phone.read))).toMatchObject([
    { status: 'skipped', skip_reason: 'Other', completed_at: NOW },
    { status: 'skipped', skip_reason: 'Other', completed_at: null },
  ]);
  expect(notices()).toEqual([]);
});

describe('Undo', () => {
  test.each<[string, Partial<Job>, Partial<Job>]>([
    [
      'keeps the times of a job that was started',
      { status: 'completed', started_at: NINE, completed_at: NINE_TWENTY },
      { status: 'pending', started_at: NINE, completed_at: NINE_TWENTY },
    ],
    [
      'lets the timer run on after a slip',
      { status: 'completed', started_at: NINE, completed_at: '2025-04-06T23:35:00+00:00' },
      { status: 'pending', started_at: NINE, completed_at: null },
    ],
    [
      'clears the finish of one that never was',
      { status: 'completed', completed_at: NINE_TWENTY },
      { status: 'pending', started_at: null, completed_at: null },
    ],
    [
      'takes back a skip, and leaves the client’s payment as it is',
      { status: 'skipped', skip_reason: 'Weather', payment_status: 'paid' },
      { status: 'pending', skip_reason: null, payment_status: 'paid' },
    ],
  ])('%s, with and without signal', async (_name, before, after) => {
    const ids = [await book(before), await book(before)];
    const run = await open();
    run.tap(ids[0]!, 'onUncomplete');
    await until(async () => expect(await phone.read(ids[0]!)).toMatchObject(after));
    setOnline(false);
    run.tap(ids[1]!, 'onUncomplete');
    await until(async () => expect(await getQueue()).toHaveLength(1));
    await reconnect();
    expect(await phone.read(ids[1]!)).toMatchObject(after);
  });

  test('keeps a stop from before the “Done”', async () => {
    const times = { started_at: NINE, completed_at: '2025-04-06T23:36:00+00:00' };
    const id = await book(times);
    const run = await open();
    run.tap(id, 'onCompleteDone');
    await until(async () => expect(await phone.read(id)).toMatchObject({ status: 'completed', ...times }));
    run.tap(id, 'onUncomplete');
    await until(async () => expect(await phone.read(id)).toMatchObject({ status: 'pending' }));
    expect(await phone.read(id)).toMatchObject(times);
  });

  test('never reopens a job that was billed, even if the phone doesn’t know it yet', async () => {
    const done = { status: 'completed', completed_at: NINE } as const;
    const known = await book({ ...done, payment_status: 'invoiced' });
    const [sent, drafted] = [await book(done), await book(done)];
    const run = await open();
    const draft = anInvoice({ client_id: (await phone.read(drafted)).client_id!, status: 'draft' });
    await backend.insert('invoices', [draft]);
    await phone.elsewhere(sent, { payment_status: 'invoiced' });
    await phone.elsewhere(drafted, { invoice_id: draft.id });
    for (const id of [known, sent, drafted]) run.tap(id, 'onUncomplete');
    await until(() => expect(phone.toasts).toEqual([t('crew.cantUndoBody'), changed, changed]));
    expect(await Promise.all([known, sent, drafted].map(phone.read))).toMatchObject([
      done,
      done,
      { ...done, payment_status: 'unpaid' },
    ]);
  });
});

async function bookOfSeason(fields?: Partial<Job>): Promise<string> {
  const id = await book(fields);
  const plan = aSeasonalPlan({ client_id: (await phone.read(id)).client_id! });
  await backend.insert('seasonal_plans', [plan]);
  await phone.elsewhere(id, { seasonal_plan_id: plan.id });
  return id;
}

test('a season’s visit that gets no answer until its member has left is theirs', async () => {
  const id = await bookOfSeason();
  const run = await open();
  const COMPLETE = { path: '/rest/v1/rpc/complete_seasonal_visit' };
  backend.faults.next(COMPLETE, 'stall');
  run.tap(id, 'onCompleteDone');
  await until(() => expect(backend.faults.requests(COMPLETE)).toHaveLength(1));
  clearAllAuthCaches();
  backend.faults.reset(); // cuts off the request that it holds
  await until(async () =>
    expect(await getQueue()).toMatchObject([{ entityId: id, status: 'queued', userId: crew.id }]),
  );
});

test('a season’s visit that is finished without signal is counted later, as of the tap', async () => {
  const id = await bookOfSeason();
  const run = await open();
  setOnline(false);
  run.tap(id, 'onCompleteDone');
  await until(() => expect(phone.toasts.splice(0)).toEqual([t('seasonals.completeQueued')]));
  expect(run.job(id)?.status).toBe('pending');
  setClock(`${MONDAY}T17:00[Australia/Brisbane]`);
  await reconnect();
  expect(await phone.read(id)).toMatchObject({
    status: 'completed',
    payment_status: 'prepaid',
    completed_at: NOW,
  });
});

describe('a new order', () => {
  test.each([
    ['keeps the places that the jobs have', [10, 30, 20], [10, 20, 30]],
    ['parts jobs that share a place', [1, 1, 2], [1, 2, 3]],
    ['begins at 1', [0, 0, 5], [1, 2, 5]],
  ])('%s', (_name, places, slots) => expect(distinctSortOrders(places)).toEqual(slots));

  test.each(['online', 'offline'])('holds after a reload when it was saved %s', async (way) => {
    for (const sort_order of [1, 1]) await book({ sort_order });
    const run = await open();
    const swapped = [...run.store.get().jobs].reverse();
    setOnline(way === 'online');
    run.actions.saveRunOrder(swapped);
    if (way === 'offline') {
      await until(() => expect(phone.toasts.splice(0)).toEqual([t('crew.orderSavedLocally')]));
      await reconnect();
    }
    await until(async () =>
      expect(await Promise.all(swapped.map(({ id }) => phone.read(id)))).toMatchObject([
        { sort_order: 1 },
        { sort_order: 2 },
      ]),
    );
    await run.reload();
    expect(run.store.get().jobs.map(({ id }) => id)).toEqual(swapped.map(({ id }) => id));
  });
});

test('a skip whose outcome could not be read can be taken back without signal', async () => {
  const [id] = [await book(), await book()];
  const run = await open();
  const unread = backend.faults.next(JOBS_READ, 'cut', { times: Infinity });
  run.actions.skipRemaining('Weather');
  await until(() => expect(run.store.get().isOffline).toBe(true));
  unread.release();
  setOnline(false);
  run.tap(id, 'onUncomplete');
  await until(async () => expect(await getQueue()).toHaveLength(1));
  await reconnect();
  expect(await phone.read(id)).toMatchObject({ status: 'pending', skip_reason: null });
});

test('the timer watches a job again once its skip is taken back, also right after the app was opened', async () => {
  const [skipped] = [await book({ status: 'skipped', skip_reason: 'Weather' }), await book()];
  movePhoneTo(0, 0);
  await backgroundLocation!.askPermission();
  await setAutoTimerEnabled(true);
  onTestFinished(autoTimerSignOut);
  await refreshAutoTimer('toggle-on');
  const run = await open();
  const watched = async () => (await fences!.watched(FENCE_TASK)).map(({ id }) => id.split(':').at(-1));
  expect(await watched()).not.toContain(skipped);
  run.tap(skipped, 'onUncomplete');
  await until(async () => expect(await watched()).toContain(skipped));
});

test('the first start explains the times, and a later one asks once a day to clock in', async () => {
  const ask = vi.fn(async () => true);
  onTestFinished(__registerDialogHost(ask));
  const [first, second, third] = [await book(), await book(), await book()];
  const run = await open();
  run.tap(first, 'onStart');
  await until(() => expect(run.actions.isTipShown).toBe(true));
  expect(ask).not.toHaveBeenCalled();
  run.tap(second, 'onStart');
  await until(() => expect(run.requestClockIn).toHaveBeenCalledOnce());
  run.tap(third, 'onStart');
  await until(async () => expect((await phone.read(third)).started_at).toBe(NOW));
  expect(ask).toHaveBeenCalledOnce();
});

test('the owner hears of a skip', async () => {
  const id = await book();
  const run = await open();
  run.tap(id, 'onSkip', 'Weather');
  await until(() => expect(notices()).toEqual(['Cora skipped a job: Ada — Weather']));
});

test.each(['onCompleteDone', 'onStop', 'onSkip'] as const)(
  'a job that is forgotten overnight ended with its working day: %s',
  async (button) => {
    const jobs = [await book({ started_at: NINE }), await bookOfSeason({ started_at: NINE })];
    const run = await open();
    setClock(`${TUESDAY}T09:10[Australia/Brisbane]`);
    for (const id of jobs) run.tap(id, button, 'Rain');
    await until(async () => expect(await Promise.all(jobs.map(phone.read))).toMatchObject([FIVE, FIVE]));
  },
);
