/*
 * Checks that changes to single visits survive a move of their whole series, in whichever order
 * the server gets to hear of them. The tests book a weekly series, put visits into the phone's
 * cache, make changes there and then replay them in several rounds. `finishPendingReanchors`
 * completes series that still have to follow their visit. The results are read from the backend's
 * database, and an empty list of toasts shows that the phone took none of its own changes for a
 * conflict.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { mergeServerJobs } from '@/core/offline/caches';
import { syncOfflineActions } from '@/core/offline/replay';
import { deleteJobOffline } from '@/core/offline/writers';
import { day, offsetOf, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { freshPhone } from '../../../tests/support/freshPhone';
import { formatJobFromDB } from '../job';
import { skipChange } from '../skipChange';
import { writeEdit } from '../writes/writeEdit';
import { writeJob } from '../writes/writeJob';
import { deleteConditions } from './deleteJob';
import { moveJob } from './moveJob';
import { finishPendingReanchors } from './reanchor';

const backend = freshBackend();
const phone = freshPhone(backend);
// Several tests go offline, so each one starts with the network on again.
beforeEach(() => setOnline(true));

// The same story runs without a fault, with the answer to the sweep lost, and with up to four
// answers to changes of visits lost. In the last two the phone has to cope with not knowing that
// the server has already acted.
test.each<[string, () => void]>([
  ['', () => {}],
  [
    ', and the answer to the series’ move is lost',
    () => backend.faults.next({ path: /sweep_recurrence_future/ }, 'lost-answer'),
  ],
  [
    ', and the answers to the visits’ own changes are lost',
    () => backend.faults.next({ path: /rest\/v1\/jobs/, method: 'PATCH' }, 'lost-answer', { times: 4 }),
  ],
])('a series is moved without a signal, then later visits change, each alone%s', async (_case, fail) => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(0), price: 60 });
  const visits = async () =>
    Promise.all((await visitsOf(backend.regions.AU.db, first.client_id!)).map(({ id }) => phone.read(id)));
  // The changes below are made offline, so the phone needs its own copies of the visits first.
  await mergeServerJobs(await visits());
  const [, second, third, fourth, fifth] = (await visits()).map(formatJobFromDB);

  setOnline(false);
  await moveJob({
    job: formatJobFromDB(first),
    toDate: day(1),
    updates: { price: 65 },
    scope: 'all_following',
  });
  // From here on each visit is changed as the phone knew it before the move: this one with its old
  // day 7, the next with day 14.
  await moveJob({ job: second!, toDate: day(9), scope: 'this_one' });
  await writeJob({ id: third!.id, patch: { price: 80 }, known: third!.updated_at });
  await deleteJobOffline(fourth!.id, { seen: deleteConditions(fourth!) });
  const done = { status: 'completed', completed_at: new Date().toISOString() } as const;
  // The first and the fifth visit are finished. Finished visits no longer follow a series, which
  // decides the fifth one's day below.
  for (const { id, updated_at } of [first, fifth!]) await writeJob({ id, patch: done, known: updated_at });
  setOnline(true);
  fail();
  // A lost answer can leave work for a later round, so one sync isn't enough.
  for (let round = 0; round < 6; round += 1) await syncOfflineActions();
  await finishPendingReanchors([first.id]);

  // No conflict, as nobody else has changed anything.
  expect(phone.toasts).toEqual([]);
  // The fourth visit was deleted, so the four rows left are the first, second, third and fifth.
  const stored = (await visits()).filter(({ archived }) => !archived).slice(0, 4);
  expect(stored.map(({ scheduled_date, price }) => [offsetOf(scheduled_date!), price])).toEqual([
    [1, 65],
    [9, 65],
    [15, 80],
    // This visit stays on the day that the phone showed.
    [28, 65],
  ]);
});

test('with a signal too, later visits change alone before their series has followed a move', async () => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(0), price: 60 });
  const visits = async () =>
    Promise.all((await visitsOf(backend.regions.AU.db, first.client_id!)).map(({ id }) => phone.read(id)));
  const [, second, third, fourth] = await visits();
  await mergeServerJobs(await visits());

  // Keeps the series from following while its first visit has already moved. The single changes
  // below then reach the server before the sweep does.
  backend.faults.next({ path: /sweep_recurrence_future/ }, 'cut', { times: Infinity });
  const move = { toDate: day(1), updates: { price: 65 }, businessId: first.user_id };
  await moveJob({ ...move, job: formatJobFromDB(first), scope: 'all_following' });
  backend.faults.reset();
  await moveJob({ job: formatJobFromDB(second!), toDate: day(9), scope: 'this_one' });
  // `third` was read before the move, so it still has day 14 and price 60. The edit may set only
  // the price, and the day must become 15 later.
  await writeEdit(third!, { id: third!.id, patch: { price: 80 } });
  await writeJob(skipChange(fourth!, 'Rain'));
  for (let round = 0; round < 3; round += 1) await syncOfflineActions();

  const stored = (await visits()).map((job) => [offsetOf(job.scheduled_date!), job.price, job.status]);
  // The skipped visit has gone from day 21 to 22 and taken the new price, yet is still skipped.
  expect(stored.slice(0, 4)).toEqual([
    [1, 65, 'pending'],
    [9, 65, 'pending'],
    [15, 80, 'pending'],
    [22, 65, 'skipped'],
  ]);
});

test('a series is moved from its second visit on, then deleted, both without a signal', async () => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(0) });
  const visits = () => visitsOf(backend.regions.AU.db, first.client_id!);
  const [, second] = await visits();
  await mergeServerJobs([first, await phone.read(second!.id)]);

  setOnline(false);
  await moveJob({
    job: formatJobFromDB(await phone.read(second!.id)),
    toDate: day(8),
    scope: 'all_following',
  });
  // Starts from the first visit, which the move left alone. The sweep has to take the visits that
  // went from day 7 to 8 and beyond as well.
  await deleteJobOffline(first.id, { sweepFuture: true, seen: deleteConditions(first) });
  setOnline(true);
  for (let round = 0; round < 3; round += 1) await syncOfflineActions();
  await finishPendingReanchors([second!.id]);

  expect(await visits()).toEqual([]);
  expect(phone.toasts).toEqual([]);
});

test('a series is moved, then a later visit changes and is deleted, all without a signal', async () => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(0) });
  const [, { id }] = (await visitsOf(backend.regions.AU.db, first.client_id!)) as [object, { id: string }];
  const second = await phone.read(id);
  await mergeServerJobs([first, second]);

  setOnline(false);
  const change = { toDate: day(1), updates: { price: 65 } };
  await moveJob({ job: formatJobFromDB(first), ...change, scope: 'all_following' });
  await writeJob({ id, patch: { price: 80 }, known: second.updated_at });
  // `second` still has day 7 and its old price, from before both changes. The phone's own changes
  // must not make this deletion look outdated.
  await deleteJobOffline(id, { seen: deleteConditions(second) });
  setOnline(true);
  for (let round = 0; round < 3; round += 1) await syncOfflineActions();

  expect(await phone.read(id)).toMatchObject({ archived: true });
  expect(phone.toasts).toEqual([]);
});

test('a series is moved back by more than a week, then on from its second visit, both without a signal', async () => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(14) });
  const visits = () => visitsOf(backend.regions.AU.db, first.client_id!);
  const second = await phone.read((await visits())[1]!.id);
  await mergeServerJobs([first, second]);

  // The phone then still shows the second visit on day 21.
  setOnline(false);
  // Goes back 8 days, from 14 to 6. On its own this would put the second visit on day 13, before
  // the day on which the series used to start.
  await moveJob({ job: formatJobFromDB(first), toDate: day(6), scope: 'all_following' });
  await moveJob({ job: formatJobFromDB(second), toDate: day(22), scope: 'all_following' });
  setOnline(true);
  for (let round = 0; round < 3; round += 1) await syncOfflineActions();
  await finishPendingReanchors([first.id, second.id]);

  const days = (await visits()).map(({ scheduled_date }) => offsetOf(scheduled_date!));
  // The second move wins from its visit on: 22, 29, 36. Had the first one won, 13 and 20 would
  // follow the 6.
  expect(days.slice(0, 4)).toEqual([6, 22, 29, 36]);
  expect(phone.toasts).toEqual([]);
});

test('a series that was moved before a long weekend without a signal is moved from then on', async () => {
  const first = await phone.job({ frequency: 'Weekly', scheduled_date: day(7), price: 60 });
  const days = [8, 15, 22].map((offset) => day(offset));
  setOnline(false);
  // The move is made 80 hours in the past and sent at the present time. Without fake timers,
  // Vitest mocks only the date here, so timeouts keep running.
  vi.setSystemTime(Date.now() - 80 * 60 * 60 * 1000);
  // Restores the clock even if the test fails before it gets to do so itself.
  onTestFinished(() => void vi.useRealTimers());
  await moveJob({
    job: formatJobFromDB(first),
    toDate: days[0]!,
    updates: { price: 65 },
    scope: 'all_following',
  });
  vi.useRealTimers();
  setOnline(true);
  for (let round = 0; round < 3; round += 1) await syncOfflineActions();
  const follow = async () => {
    const visits = await visitsOf(backend.regions.AU.db, first.client_id!);
    expect(visits.slice(0, 3)).toMatchObject(days.map((date) => ({ scheduled_date: date, price: 65 })));
  };
  // The series may follow only after the sync calls have returned, so the check is repeated until
  // it holds.
  await vi.waitFor(follow);
  expect(phone.toasts).toEqual([]);
});
