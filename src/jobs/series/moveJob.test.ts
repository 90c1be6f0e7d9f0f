/*
 * Tests `moveJob` against a test backend: which visits get a new day, what else travels with them,
 * and when a move is refused or queued. Each test books its own series through `book`, lets
 * `moveJob` act on the copy that a screen would hold, and reads the outcome back from the server.
 * Faults injected into the backend stand for a missing network, a lost answer or a slow write. The
 * IndexedDB import comes first because it installs globals that modules loaded after it may look
 * for.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectReplay } from '@/root/replaySteps';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { syncOfflineActions } from '@/core/offline/replay';
import { deleteJobOffline } from '@/core/offline/writers';
import { storage } from '@/platform/storage';
import { writeJobLock } from '@/scheduling/locks/jobLocks';
import { day, offsetOf, visitsOf } from '../../../supabase/tests/visits';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { people } from '../../../tests/support/people';
import { aClient, aJob, anInvoice, aSeasonalPlan } from '../../../tests/support/records';
import { formatJobFromDB, type Job, type JobRow, type JobUpdate } from '../job';
import { jobsUpdate } from '../writes/writeData';
import { moveJob } from './moveJob';

const backend = freshBackend();
const { owner, crew } = people;
/**
 * The refusal a user sees when the visit isn't in the state that the phone last read.
 */
const changed = 'This visit changed on another device. Refresh and try again.';

beforeAll(async () => {
  connectReplay();
  await signInApp(backend, 'owner');
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
  __registerToastHost(() => {});
});
// A test can leave a fault that has no end, such as the one of `goOffline`, which would break the
// next test.
beforeEach(() => backend.faults.reset());

/** Books the first visit of a weekly series. Returns it in the form that screens use. */
async function book(fields: JobUpdate = {}): Promise<Job> {
  // A new client for each series, as the visits are looked up by client and would otherwise mix
  // with those of other tests.
  const client = aClient();
  await backend.insert('clients', [client]);
  const visit = aJob({ client_id: client.id, frequency: 'Weekly', scheduled_date: day(0), ...fields });
  // Only this one visit is inserted. The later ones that `days` finds are booked by the backend.
  await backend.insert('jobs', [visit]);
  return read(visit.id);
}

async function read(id: string): Promise<Job> {
  const { data } = await getClient()
    .from('jobs')
    .select('*, clients(*)')
    .eq('id', id)
    .single()
    .throwOnError();
  return formatJobFromDB(data);
}

/**
 * Writes past `moveJob`, to stand for another device or to prepare a visit. A `Job` read before
 * this is out of date afterwards.
 */
const change = (id: string, fields: JobUpdate) => jobsUpdate(fields).eq('id', id).throwOnError();

/**
 * Gives days as offsets, so that `day(9)` reads as 9 and a weekly rhythm shows as steps of 7.
 */
async function days({ clientId }: Job) {
  const visits = await visitsOf(backend.regions.AU.db, clientId);
  return visits.map((visit) => offsetOf(visit.scheduled_date!));
}

/**
 * Cuts the requests themselves until `release` is called. `setOnline(false)` instead tells the app
 * that there is no network.
 */
const goOffline = () => backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
const pushes = () => backend.faults.requests({ path: '/functions/v1/send-push-notification' });

test('a visit takes all that follow along, and its crew hears of it', async () => {
  const job = await book({ assigned_to: owner.id, helper_id: crew.id });
  const saveOrder = vi.fn(() => Promise.reject(new Error('no place')));
  expect(await moveJob({ job, toDate: day(9), scope: 'all_following', saveOrder })).toEqual({
    dateSaved: true,
    // `saveOrder` has failed, but the visit has its new day.
    orderSaved: false,
    seriesReanchored: true,
    crewNotified: true,
    queuedOffline: false,
    seriesQueued: false,
    seriesRefused: false,
    canTellClient: true,
  });
  // All nine visits keep their distance of a week: 9 + 8 × 7 = 65.
  expect(await days(job)).toEqual([9, 16, 23, 30, 37, 44, 51, 58, 65]);
  // The push may go out after `moveJob` has returned. Exactly one is expected for the whole
  // series, not one for each visit.
  await vi.waitFor(() => expect(pushes()).toHaveLength(1));
});

test('what is special about one visit stays there when its series moves or gets a fixed time', async () => {
  const { id, clientId } = await book({ assigned_to: owner.id, end_after_visits: 4 });
  const { db } = backend.regions.AU;
  const series = async () =>
    (await visitsOf(db, clientId)).map((visit) => [visit.price, visit.assigned_to, visit.fixed_start_time]);
  const special = [110, crew.id];
  // The first visit gets a price and a worker of its own, and the last one a price. Neither
  // belongs to the series.
  await change(id, { price: 110, assigned_to: crew.id });
  await change((await visitsOf(db, clientId)).at(-1)!.id, { price: 200 });
  // There are no `updates`, so the 110 that the visit already has isn't a change of this move and
  // must not spread to the others.
  await moveJob({ job: await read(id), toDate: day(1), scope: 'all_following' });
  const usual = [60, owner.id];
  expect(await series()).toEqual([
    [...special, null],
    [...usual, null],
    [...usual, null],
    [200, owner.id, null],
  ]);
  // The fixed time reaches all four visits, the special ones too, and leaves their prices and
  // workers alone.
  await writeJobLock(await read(id), '07:30', 'all_following', owner.id);
  expect(await series()).toEqual([
    [...special, '07:30'],
    [...usual, '07:30'],
    [...usual, '07:30'],
    [200, owner.id, '07:30'],
  ]);
});

test('a price that is changed along with the day comes without the lines that the other visits had', async () => {
  const unit_line_items = [{ description: 'Hedge', quantity: 3, unit_price: 20, unit: 'm' }];
  const { id, clientId } = await book({ unit_line_items, end_after_visits: 3 });
  // This visit has lost its lines before the move, while the others still have theirs, worth 3 ×
  // 20 = 60. For this visit `unit_line_items: null` is therefore no change, but the new price must
  // still clear the lines of the others, or they would contradict the 70.
  await change(id, { price: 50, unit_line_items: null });
  const updates = { price: 70, extra_items: null, unit_line_items: null };
  await moveJob({ job: await read(id), toDate: day(1), scope: 'all_following', updates });
  const visits = await visitsOf(backend.regions.AU.db, clientId);
  expect(visits.map((visit) => [visit.price, visit.unit_line_items])).toEqual(Array(3).fill([70, null]));
});

test('extras that become part of the price leave the other visits too', async () => {
  const { id, clientId } = await book({
    extra_items: [{ description: 'Hedge', price: 20 }],
    end_after_visits: 3,
  });
  const job = await read(id);
  // The price is the one the visit already has. Only the removal of the extras is new, and that
  // alone has to reach the later visits.
  const updates = { price: job.price, extra_items: null, unit_line_items: null };
  await moveJob({ job, toDate: day(1), scope: 'all_following', updates });
  const visits = await visitsOf(backend.regions.AU.db, clientId);
  expect(visits.map((visit) => visit.extra_items)).toEqual([null, null, null]);
});

test('a repeating visit asks how far the move goes', async () => {
  const job = await book();
  const asked: unknown[] = [];
  // The first dialog is closed without an answer, and the second gets the first choice, this visit
  // only.
  const answers = [null, 0];
  __registerDialogHost(async (request) => {
    asked.push(request.title);
    return answers.shift();
  });
  expect(await moveJob({ job, toDate: day(2) })).toMatchObject({
    dateSaved: false,
    refusedReason: 'cancelled',
  });
  expect(await days(job)).toContain(0);
  expect(await moveJob({ job, toDate: day(2) })).toMatchObject({ dateSaved: true, seriesReanchored: false });
  // Just the first visit has moved, and its followers stay on 7 and 14.
  expect((await days(job)).slice(0, 3)).toEqual([2, 7, 14]);
  // Without a new day there is nothing to ask.
  await moveJob({ job: await read(job.id), toDate: day(2), updates: { price: 70 } });
  // Two questions for three moves: the last one kept day 2 and only changed the price.
  expect(asked).toEqual(Array(2).fill('This is a recurring job. Update future visits too?'));
  expect(await read(job.id)).toMatchObject({ price: 70 });
});

// The last case changes neither day nor status. A visit with new notes is still refused, as the
// phone hasn't seen them.
test.each([
  ['moved', { scheduled_date: day(1) }],
  ['done', { status: 'completed' }],
  ['only looked at again', { notes: 'Side gate' }],
] as const)('a visit that was %s on another device meanwhile stays as it is', async (_case, meanwhile) => {
  const job = await book();
  // `job` keeps the state from before this change, like a screen that hasn't been refreshed.
  await change(job.id, meanwhile);
  const before = await read(job.id);
  expect(await moveJob({ job, toDate: day(3), scope: 'this_one' })).toMatchObject({
    dateSaved: false,
    refusedReason: changed,
  });
  // Compares the whole visit, `updated_at` included, so a refused move must not write anything.
  expect(await read(job.id)).toEqual(before);
});

test('a move is a later version, also from a phone whose clock is slow', async () => {
  // A version far ahead of the phone's clock. Taking the phone's time would make the move look
  // older than what it replaces, so the new version is the old one plus a millisecond.
  const job = await book({ updated_at: '2100-01-01T00:00:00Z' });
  await moveJob({ job, toDate: day(3), scope: 'this_one' });
  expect(await read(job.id)).toMatchObject({ updated_at: '2100-01-01T00:00:00.001+00:00' });
});

test('a change between the last look and the write wins', async () => {
  const job = await book();
  // Holds back the write that carries the new day. By then `moveJob` has already looked at the
  // visit and found it unchanged.
  const write = backend.faults.next({ method: 'PATCH', body: day(3) }, 'stall');
  const move = moveJob({ job, toDate: day(3), scope: 'this_one' });
  await vi.waitFor(() => expect(backend.faults.requests({ method: 'PATCH' })).toHaveLength(1));
  // Goes straight to the database, so the held write finds a changed visit when it is released.
  // The condition therefore has to be part of the write itself, as an earlier look can't notice
  // this.
  await backend.regions.AU.db.query(`update jobs set notes = 'Ring first' where id = $1`, [job.id]);
  write.release();
  expect(await move).toMatchObject({ refusedReason: changed });
  expect(await read(job.id)).toMatchObject({ scheduled_date: day(0), notes: 'Ring first' });
});

test('a visit that is billed moves alone, and takes nothing but its day and times along', async () => {
  const job = await book();
  const invoice = anInvoice({ client_id: job.clientId });
  await backend.insert('invoices', [invoice]);
  await change(job.id, { invoice_id: invoice.id, payment_status: 'invoiced' });
  const billed = await read(job.id);
  // Later visits can't follow a billed one. The whole move is refused, rather than cut down to
  // this visit without telling the user.
  expect(await moveJob({ job: billed, toDate: day(3), scope: 'all_following' })).toMatchObject({
    refusedReason: 'Future visits cannot be moved from a completed or paid visit. Choose just this visit.',
  });
  // Of these, only `sort_order` may be saved. A new price, status or invoice would no longer match
  // the bill.
  const updates = { price: 5, sort_order: 4, status: 'completed', invoice_id: null } as const;
  expect(await moveJob({ job: billed, toDate: day(3), scope: 'this_one', updates })).toMatchObject({
    dateSaved: true,
    orderSaved: true,
  });
  // Everything that isn't listed here must equal the visit as it was before.
  expect(await read(job.id)).toEqual({
    ...billed,
    scheduled_date: day(3),
    sort_order: 4,
    updated_at: expect.any(String),
  });
});

test('a skipped visit is opened again on its new day, with its series', async () => {
  const job = await book();
  await change(job.id, { status: 'skipped', skip_reason: 'Weather' });
  // The server refuses to sweep from a skipped visit. This must be saved before the series can
  // follow.
  const updates = { status: 'pending', skip_reason: null, started_at: null, completed_at: null } as const;
  const skipped = await read(job.id);
  expect(await moveJob({ job: skipped, toDate: day(1), scope: 'all_following', updates })).toMatchObject({
    seriesReanchored: true,
  });
  expect(await read(job.id)).toMatchObject({ status: 'pending', skip_reason: null });
  expect((await days(job)).slice(0, 3)).toEqual([1, 8, 15]);
});

test("without a network the owner's visit waits, and its series follows once there is one", async () => {
  // Only the owner works on this visit, so nobody has to be notified and the move may wait for a
  // network.
  const job = await book({ assigned_to: owner.id, confirmation_sent_at: new Date().toISOString() });
  const offline = goOffline();
  // Clears the confirmation for the old day.
  const updates = { confirmation_sent_at: null };
  const move = { job, toDate: day(9), scope: 'all_following' as const, updates };
  expect(await moveJob(move)).toMatchObject({ dateSaved: true, queuedOffline: true, seriesQueued: true });
  // The phone shows the new day at once, although the server still has the old one.
  const shown = (await getCachedJobs()).find(({ id }) => id === job.id)!;
  expect(formatJobFromDB(shown as JobRow)).toEqual({ ...job, ...updates, scheduled_date: day(9) });

  offline.release();
  await syncOfflineActions();
  // An empty list means that no series is waiting to follow its visit any more.
  await vi.waitFor(async () => expect(await storage.get('@pending_reanchors')).toBe('[]'));
  expect(await days(job)).toEqual([9, 16, 23, 30, 37, 44, 51, 58, 65]);
  expect((await read(job.id)).confirmation_sent_at).toBeNull();
});

test.each([
  ['day', 3, {}],
  ['time', 1, { fixed_start_time: '14:00' }],
  ['price', 1, { price: 90 }],
  ['service', 1, { service_type: 'Hedging' }],
] as const)(
  'a series still follows when its visit then gets another %s alone, all without a network',
  async (_case, offset, alone) => {
    const job = await book({ assigned_to: owner.id, end_after_visits: 3 });
    setOnline(false);
    // These values are for the whole series. What `alone` holds is for the first visit only, even
    // where it names the same field, as with the prices 70 and 90.
    const forAll = { fixed_start_time: null, price: 70 };
    await moveJob({ job, toDate: day(1), scope: 'all_following', updates: forAll });
    // The second move starts from the cached copy, which already includes the first. This is what
    // a user without a network would see.
    const shown = formatJobFromDB((await getCachedJobs()).find(({ id }) => id === job.id) as JobRow);
    await moveJob({ job: shown, toDate: day(offset), scope: 'this_one', updates: alone });

    setOnline(true);
    await syncOfflineActions();
    await vi.waitFor(async () => expect(await storage.get('@pending_reanchors')).toBe('[]'));
    // The followers go from 7 and 14 to 8 and 15 with the values for all. They must not pick up
    // the first visit's later day, time, price or service.
    const visits = await visitsOf(backend.regions.AU.db, job.clientId);
    expect(visits).toMatchObject([
      { scheduled_date: day(offset), ...forAll, ...alone },
      { scheduled_date: day(8), ...forAll },
      { scheduled_date: day(15), ...forAll },
    ]);
  },
);

test('a series still follows when its visit is then deleted alone, all without a network', async () => {
  const job = await book({ assigned_to: owner.id, end_after_visits: 3 });
  setOnline(false);
  await moveJob({ job, toDate: day(1), scope: 'all_following' });
  // The visit that the series was to follow is now gone. The move was made before that, so the
  // others must still go to 8 and 15.
  await deleteJobOffline(job.id);
  setOnline(true);
  await syncOfflineActions();
  expect(await days(job)).toEqual([8, 15]);
});

test('without a network a visit of the crew stays, unless only the answer was lost', async () => {
  const job = await book({ helper_id: crew.id });
  const move = { job, toDate: day(9), scope: 'all_following' as const };
  // With a helper on the visit the move isn't queued: the team would not hear of it until later.
  const offline = goOffline();
  expect(await moveJob(move)).toMatchObject({
    dateSaved: false,
    refusedReason: 'Connect to move this crew visit so the team can be notified.',
  });
  offline.release();

  // Here the write does reach the server, and only its answer goes missing. `moveJob` has to find
  // out that the visit has moved, and go on with the series and the crew.
  backend.faults.next({ method: 'PATCH' }, 'lost-answer');
  expect(await moveJob(move)).toMatchObject({ seriesReanchored: true, crewNotified: true });
  expect((await days(job)).slice(0, 2)).toEqual([9, 16]);
});

test('a season that bills moves as a whole or not at all', async () => {
  // The season's two visits are inserted by hand, on days 0 and 7, and must not go beyond day 10.
  const client = aClient();
  await backend.insert('clients', [client]);
  const plan = aSeasonalPlan({ client_id: client.id });
  await backend.insert('seasonal_plans', [plan]);
  const season = {
    client_id: client.id,
    seasonal_plan_id: plan.id,
    frequency: 'Weekly',
    end_on_date: day(10),
  };
  const first = aJob({ ...season, scheduled_date: day(0) });
  await backend.insert('jobs', [first]);
  await backend.insert('jobs', [aJob({ ...season, scheduled_date: day(7), recurrence_source_id: first.id })]);

  const job = await read(first.id);
  // All three moves use the same `job`. The last one can succeed only because the two refused ones
  // left the visit untouched.
  const move = (toDate: string) => moveJob({ job, toDate, scope: 'all_following', updates: { price: 70 } });
  // Five days on, the second visit would land on day 12, after the end on day 10. The first visit
  // stays too, though day 5 would suit it.
  expect(await move(day(5))).toMatchObject({
    refusedReason: expect.stringMatching('past the season finish'),
  });
  const offline = goOffline();
  // Without a connection nobody can tell whether the whole season fits, so the move is refused
  // instead of queued.
  expect(await move(day(2))).toMatchObject({ refusedReason: expect.stringMatching('needs a connection') });
  offline.release();
  expect(await days(job)).toEqual([0, 7]);
  expect(await move(day(2))).toMatchObject({ dateSaved: true, seriesReanchored: true });
  // Two days on, both visits fit: 9 is still within the 10.
  expect(await days(job)).toEqual([2, 9]);
});

test('an invoiced visit is offered to move alone, as its series couldn’t follow', async () => {
  const job = await book({ payment_status: 'invoiced' });
  const invoice = anInvoice({ client_id: job.clientId! });
  await backend.insert('invoices', [invoice]);
  await change(job.id, { invoice_id: invoice.id });
  const asked: string[] = [];
  // `push` returns the new length, so the comparison is always true: the host notes the kind of
  // dialog and agrees to it.
  __registerDialogHost(async ({ kind }) => asked.push(kind) > 0);
  expect(await moveJob({ job: await read(job.id), toDate: day(1) })).toMatchObject({ dateSaved: true });
  // One plain confirmation, with no choice of scope, as the only thing on offer is to move this
  // visit.
  expect(asked).toEqual(['confirm']);
  // The billed visit goes to day 1, and the next one stays on 7.
  expect((await days(job)).slice(0, 2)).toEqual([1, 7]);
});
