/*
 * Runs the queue and rebuild code for repeating visits against a test backend and checks that
 * later visits end up on the right days, with the right prices. A request goes either straight to
 * the server or onto a list in phone storage, from which a drain sends it later. Injected faults
 * decide which path is taken. Results are read back from three places: the visits in the database,
 * the stored list and the messages shown to the user. The backend is shared by the tests, so each
 * one starts with faults, messages and list cleared, and makes its own client.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedUserId } from '@/core/identity';
import { cacheClients } from '@/core/offline/caches';
import { onReplayed } from '@/core/offline/replay';
import { storage } from '@/platform/storage';
import { day, type Job, offsetOf, remove, update, visitsOf } from '../../../supabase/tests/visits';
import { signInApp } from '../../../tests/support/app';
import { type TestBackendClient, freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { people, type PersonName } from '../../../tests/support/people';
import { aClient, aJob } from '../../../tests/support/records';
import type { ReanchorIntent } from '../types';
import { jobsUpdate } from '../writes/writeData';
import { drainPendingReanchors, queueReanchor, reanchorSeries, copyToLaterVisits } from './reanchor';

const backend = freshBackend();
const businessId = people.owner.id;
/**
 * A rebuild calls both of these paths, and a failure in either one leaves the request queued. The
 * tests count calls to the sweep to see how many rebuilds reached the server.
 */
const sweep = '/rest/v1/rpc/sweep_recurrence_future';
const growth = '/rest/v1/rpc/ensure_job_recurrence_horizon';
const unchanged =
  "This visit isn't active any more (completed, skipped, or deleted), so the rest of the series wasn't moved.";

/**
 * The toast host is registered once and holds on to this array, so it has to be emptied in place
 * between tests. A new array would no longer receive the messages.
 */
const told: string[] = [];
beforeAll(async () => {
  await signInApp(backend, 'owner');
  __registerToastHost(({ message }) => void told.push(message));
});
beforeEach(async () => {
  backend.faults.reset();
  told.length = 0;
  await storage.remove('@pending_reanchors');
});

const pending = async (): Promise<ReanchorIntent[]> =>
  JSON.parse((await storage.get('@pending_reanchors')) ?? '[]');

/**
 * The fixed dates matter only to tests that look at the list itself. `aMove` replaces the ids,
 * days and service, but keeps the price of 60 and the weekly rhythm.
 */
const intent: ReanchorIntent = {
  businessId,
  jobId: 'j1',
  clientId: 'c1',
  serviceType: 'Mowing',
  price: 60,
  durationMinutes: 45,
  frequency: 'Weekly',
  originalDate: '2025-03-01',
  newDate: '2025-03-10',
  inheritTemplate: true,
};

/** A weekly series whose first visit has just moved from today to day 9. */
async function aMove(fields: Partial<ReturnType<typeof aJob>> = {}): Promise<ReanchorIntent> {
  const client = aClient();
  await backend.insert('clients', [client]);
  const visit = aJob({ client_id: client.id, frequency: 'Weekly', scheduled_date: day(0) });
  await backend.insert('jobs', [visit]);
  // Only the first visit is changed, so the later ones still stand at days 7, 14 and so on up to
  // 56. `fields` comes last and can override the day: with day(0) the visit stays where it was.
  await change(visit.id, { scheduled_date: day(9), ...fields });
  const { id: jobId, service_type } = visit;
  const days = { originalDate: day(0), newDate: day(9) };
  // The price here stays 60 even if `fields` gives the visit 75. Tests that then expect 75 on the
  // later visits show that the price is taken from the stored visit, not from the request.
  return { ...intent, ...days, jobId, clientId: client.id, serviceType: service_type! };
}

/**
 * A failed write throws here, or a test would carry on with a visit that isn't in the state it
 * describes.
 */
const change = (id: string, fields: object) => jobsUpdate(fields).eq('id', id).throwOnError();

async function days({ clientId }: ReanchorIntent) {
  const visits = await visitsOf(backend.regions.AU.db, clientId);
  return visits.map((visit) => offsetOf(visit.scheduled_date!));
}
/**
 * Nine visits a week apart, counted in days from today: 9 + 8 × 7 = 65.
 */
const followed = [9, 16, 23, 30, 37, 44, 51, 58, 65];
/**
 * The series if only its first visit moved: the eight later visits keep days 7 to 56, and the
 * moved one now sits between the first two of them.
 */
const left = [7, 9, 14, 21, 28, 35, 42, 49, 56];

test('a broken list is begun anew, or it would hold up all changes that wait on the phone', async () => {
  await storage.set('@pending_reanchors', '[{"jobId":');
  await queueReanchor(intent);
  expect(await pending()).toMatchObject([{ jobId: 'j1' }]);
});

test('a visit that moves again is rebuilt once, from where its series still stands', async () => {
  // The three calls overlap on purpose. If each read the list before the others had written it,
  // the last write would drop the other entries.
  await Promise.all([
    queueReanchor(intent),
    queueReanchor({ ...intent, businessId: 'b2' }),
    queueReanchor({ ...intent, originalDate: '2025-03-10', newDate: '2025-03-12' }),
  ]);
  // The two moves of the same visit become one request, from the first original day (1 March) to
  // the last new day (12 March). The equal job id under another business stays a separate entry.
  expect(await pending()).toMatchObject([
    { businessId: 'b2', jobId: 'j1' },
    { businessId, jobId: 'j1', originalDate: '2025-03-01', newDate: '2025-03-12' },
  ]);
});

test('who changed a series on a phone that got no signal for days hears that the later visits stay', async () => {
  const move = await aMove();
  const client = { id: move.clientId, name: 'Mary Green' };
  // The message has to name the client, and only the phone's cache is given this name.
  await cacheClients([client]);
  setClock('2025-02-27T08:00[UTC]');
  setCachedUserId(people.owner.id);
  await queueReanchor(move);
  // Three days and one hour have passed since the request was queued, which is too long for it to
  // be sent.
  setClock('2025-03-02T09:00[UTC]');
  setCachedUserId(people.crew.id);
  await drainPendingReanchors(businessId);
  // Another user's drain must neither show the message nor use up the request, since the person
  // who made the change still has to hear of it.
  expect(told).toEqual([]);
  setCachedUserId(people.owner.id);
  // The second round shows that the message comes once and the expired request is gone.
  for (const _again of [1, 2]) await drainPendingReanchors(businessId);
  expect(told).toEqual([expect.stringContaining('later visits of Mary Green waited too long')]);
  expect(backend.faults.requests({ path: sweep })).toEqual([]);
});

// Each case gives the member who moves the visit and a function that gets in their way. That
// function returns another one, which lets them go on.
test.each<[string, PersonName, () => Promise<() => Promise<unknown>>]>([
  [
    'crew have used the phone',
    'owner',
    async () => {
      await signInApp(backend, 'crew');
      return () => signInApp(backend, 'owner');
    },
  ],
  [
    'they were switched off for a while',
    'office',
    async () => {
      // Writes straight to the database, so the app isn't told that the member was switched off.
      const setActive = (isActive: boolean) =>
        backend.regions.AU.db.query('update business_members set is_active = $1 where user_id = $2', [
          isActive,
          people.office.id,
        ]);
      await setActive(false);
      return () => setActive(true);
    },
  ],
])('a series still follows a member’s move after %s', async (_case, who, interrupt) => {
  await signInApp(backend, who);
  // Registered before the move is made, so that the owner is signed in again for later tests even
  // if this one fails.
  onTestFinished(async () => {
    await signInApp(backend, 'owner');
  });
  const move = await aMove();
  await queueReanchor(move);
  const goOn = await interrupt();
  // This drain runs while the member can't act. It must not lose the request, because the drain
  // after `goOn` still has to move the series.
  await drainPendingReanchors(businessId);
  await goOn();
  await drainPendingReanchors(businessId);
  expect(await days(move)).toEqual(followed);
});

test('a series that is following its visit already is not asked again', async () => {
  const move = await aMove();
  const held = backend.faults.next({ path: growth }, 'stall');
  const rebuilding = reanchorSeries(move);
  // Waits until the rebuild hangs in its second call, so that the drain below surely starts while
  // it is running.
  await vi.waitFor(() => expect(backend.faults.requests({ path: growth })).toHaveLength(1));
  // The request is on the list before the rebuild ends, so a rebuild that breaks off halfway is
  // not forgotten.
  expect(await pending()).toHaveLength(1);

  // The drain waits for the running rebuild, and then finds nothing left to do.
  const drain = drainPendingReanchors(businessId);
  // Must come before the awaits below, as the stalled rebuild can't finish until it is released.
  held.release();
  expect(await rebuilding).toBe('done');
  await drain;
  expect(await days(move)).toEqual(followed);
  expect(await pending()).toEqual([]);
  // A single sweep proves that the drain didn't rebuild the series a second time.
  expect(backend.faults.requests({ path: sweep })).toHaveLength(1);
});

test('a series that can not follow now follows later, also from before an earlier move', async () => {
  const move = await aMove();
  const other = { ...intent, businessId: 'b2' };
  // A request of another business, which has to outlast the drains of this one.
  await queueReanchor(other);
  backend.faults.next({ path: growth }, { status: 503 });
  expect(await reanchorSeries(move)).toBe('queued');
  expect(told).toEqual([expect.stringMatching('^This visit is saved, but future visits could not be')]);

  await change(move.jobId, { scheduled_date: day(11) });
  // This request starts from day 9, but the series still stands as it did for day 0, because the
  // first rebuild failed. The waiting request has to keep day 0 as its origin. `silent` holds back
  // a second message.
  const again = { ...move, originalDate: day(9), newDate: day(11), silent: true };
  backend.faults.next({ path: sweep }, 'cut');
  expect(await reanchorSeries(again)).toBe('queued');
  expect(told).toHaveLength(1);

  const reloads: Promise<number[]>[] = [];
  // Reads the days at the moment listeners are told, which shows that the series has already moved
  // by then. Two drains at once must lead to one such call.
  onTestFinished(onReplayed(() => void reloads.push(days(move))));
  await Promise.all([drainPendingReanchors(businessId), drainPendingReanchors(businessId)]);
  const moved = [11, 18, 25, 32, 39, 46, 53, 60, 67];
  expect(await days(move)).toEqual(moved);
  expect(await Promise.all(reloads)).toEqual([moved]);
  expect(await pending()).toMatchObject([other]);
});

// The columns are the case, what the visit looks like on the server, what the request asks for,
// and whether it is still carried out. For example, a visit now on day 10 no longer fits a request
// that moved it to day 9.
test.each<[string, object, Partial<ReanchorIntent>, boolean]>([
  ['is as it was meant', {}, { expectedFixedStartTime: null }, true],
  ['has its rhythm under an older name', { frequency: 'Every 4 Weeks' }, { frequency: 'Monthly (4w)' }, true],
  [
    'has its start in another spelling',
    { fixed_start_time: '07:05:00' },
    { expectedFixedStartTime: '7:05' },
    true,
  ],
  ['has no service, and so a general name on the phone', { service_type: null }, {}, true],
  ['got a fixed start', { fixed_start_time: '08:00' }, { expectedFixedStartTime: null }, false],
  [
    'got what the request does not change',
    { fixed_start_time: '08:00', frequency: 'Fortnightly', service_type: 'Hedging' },
    { expectedFixedStartTime: null, changed: ['price'] },
    true,
  ],
  ['moved on', { scheduled_date: day(10) }, {}, false],
  ['does other work', { service_type: 'Hedging' }, {}, false],
  ['has an unknown rhythm', { frequency: 'Now and then' }, { frequency: null }, false],
  ['is done', { status: 'completed' }, {}, false],
  ['is deleted', { archived: true }, {}, false],
])('a waiting request counts if the visit %s', async (_case, now, asked, counts) => {
  const move = { expectedFixedStartTime: undefined, ...(await aMove(now)), ...asked };
  await queueReanchor(move);
  await drainPendingReanchors(businessId);
  // The list is empty in both outcomes, since a request that no longer fits is dropped and not
  // tried again. Only the message tells them apart.
  expect(await pending()).toEqual([]);
  expect(told).toEqual(counts ? [] : [expect.stringContaining("couldn't be applied")]);
});

test('a change for all reaches the later visits, though others have given this one another day', async () => {
  const move = await aMove({ scheduled_date: day(0), frequency: 'Fortnightly' });
  const inRhythm = { ...move, frequency: 'Fortnightly', newDate: day(0), changed: ['frequency'] };
  // Brings the later visits into the two-week rhythm first, at days 14, 28, 42 and 56.
  await reanchorSeries(inRhythm);
  await change(move.jobId, { scheduled_date: day(1), price: 75 });
  // The phone shows the visit on the day of a later one.
  const shown = { originalDate: day(14), newDate: day(14) };
  // The request names day 14 while the visit is on day 1. As its original and new day are equal,
  // it moves nothing, so the difference must not stop the new price.
  await queueReanchor({ ...inRhythm, ...shown, changed: ['frequency', 'price'] });
  await drainPendingReanchors(businessId);
  const visits = await visitsOf(backend.regions.AU.db, move.clientId);
  expect(visits.map(({ price }) => price)).toEqual(visits.map(() => 75));
  expect(await days(move)).toEqual([1, 14, 28, 42, 56]);
});

test('a request made on the spot looks at the whole visit only along with its fixed start', async () => {
  const move = await aMove({ service_type: 'Hedging' });
  // The request still names the service from before the change to hedging. Giving an expected
  // fixed start, even null, makes that difference count; without it the same request goes through
  // below.
  expect(await reanchorSeries({ ...move, expectedFixedStartTime: null })).toBe('refused');
  expect(told).toEqual([unchanged]);
  expect(await days(move)).toEqual(left);
  expect(await reanchorSeries(move)).toBe('done');
  expect(await days(move)).toEqual(followed);
  expect(await pending()).toEqual([]);
});

test('a series ends with a visit that no longer repeats', async () => {
  const move = await aMove({ frequency: null });
  expect(await reanchorSeries({ ...move, frequency: null })).toBe('done');
  expect(await days(move)).toEqual([9]);
});

test('a new price reaches the later visits on their days, at once or later', async () => {
  const move = await aMove({ scheduled_date: day(2), price: 75 });
  // Original and new day differ here, yet the later visits must keep their days: copying yields 2,
  // 7, 14, where moving the series would yield 2, 9, 16.
  const renewal = { ...move, newDate: day(2) };
  const prices = async () => {
    const visits = await visitsOf(backend.regions.AU.db, move.clientId);
    return visits.map(({ price }) => price);
  };
  // If the server refuses, the user is told, and nothing waits.
  backend.faults.next({ path: sweep }, { status: 400, body: { code: 'P0001', message: 'Access denied' } });
  await expect(copyToLaterVisits(renewal)).rejects.toThrow('Access denied');
  expect(await pending()).toEqual([]);

  // A lost connection queues the change, unlike the refusal above, which throws and leaves the
  // list empty. Both calls are cut, so the change is asked for twice before the drain.
  backend.faults.next({ path: sweep }, 'cut', { times: 2 });
  expect(await copyToLaterVisits(renewal)).toBe('queued');
  expect(await copyToLaterVisits(renewal)).toBe('queued');
  expect(await prices()).toEqual([75, ...Array(8).fill(60)]);
  await drainPendingReanchors(businessId);
  expect(await prices()).toEqual(Array(9).fill(75));
  // Only the first visit had moved.
  expect((await days(move)).slice(0, 3)).toEqual([2, 7, 14]);
});

test.each<[string, (app: TestBackendClient, visit: Job) => Promise<unknown>, boolean]>([
  ['done', (app, visit) => update(app, visit, { status: 'completed' }), true],
  ['skipped', (app, visit) => update(app, visit, { status: 'skipped' }), true],
  ['deleted', (app, visit) => remove(app, visit), true],
  ['deleted with its series', (app, visit) => remove(app, visit, true), false],
])(
  'an extra comes at every second visit from now on, though this one is %s first',
  async (_case, end, counts) => {
    const edging = { description: 'Edging', price: 25 };
    // The price of 85 is the base of 60 plus 25 for the edging.
    const move = await aMove({ scheduled_date: day(0), price: 85, extra_items: [edging] });
    const lines = (every_n_visits: number) => ({
      base: { price: 60 },
      items: [{ ...edging, every_n_visits, start_at_visit: 1 }],
    });
    const changed = { changed: ['recurring_items'], lines: { before: lines(1), after: lines(2) } };
    await copyToLaterVisits({ ...move, newDate: day(0), changed: ['price', 'extra_items'] });
    // The extra is already on the later visits through the first copy. Cutting only the second one
    // leaves the change to every second visit waiting.
    backend.faults.next({ path: sweep }, 'cut');
    expect(await copyToLaterVisits({ ...move, newDate: day(0), ...changed })).toBe('queued');

    const visits = () => visitsOf(backend.regions.AU.db, move.clientId);
    // Someone else ends the first visit before the request is sent, so the drain finds it no
    // longer open.
    await end(await backend.clientFor('office'), (await visits())[0]!);
    await drainPendingReanchors(businessId);
    const coming = (await visits()).filter(({ status }) => status === 'pending');
    // The ended visit still counts as the first, with the extra. The second therefore costs 60,
    // the third 85 and the fourth 60. If the whole series was deleted, no visit may come back.
    expect(coming.slice(0, 3).map(({ price }) => price)).toEqual(counts ? [60, 85, 60] : []);
    expect(told).toEqual(counts ? [] : [expect.stringContaining("couldn't be applied")]);
  },
);

test('a new price does not make a series forget that it still has to follow a move', async () => {
  const move = await aMove({ price: 75 });
  backend.faults.next({ path: sweep }, 'cut');
  expect(await reanchorSeries(move)).toBe('queued');
  // By itself this request starts and ends on day 9 and would leave the later visits where they
  // are. They follow only if the waiting move from day 0 is carried out along with it.
  await copyToLaterVisits({ ...move, originalDate: day(9) });
  expect(await days(move)).toEqual(followed);
  expect(await pending()).toEqual([]);
});
