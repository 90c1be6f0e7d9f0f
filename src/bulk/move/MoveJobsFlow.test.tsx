/*
 * Tests moving a day's jobs to another day, first through the hook alone and then through the
 * rendered sheet, against a test backend. `open` mounts the hook with Monday's visits and waits
 * until it has loaded. Tests then call the flow's actions and wait for the state or the stored
 * visits to match. `backend.faults` counts requests and can stall or refuse the next one, which
 * lets a test fix the order in which answers arrive.
 */
import { render, renderHook, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { homePhone, JOBS_READ, MONDAY, TUESDAY, until } from '../../../tests/support/homeDay.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { type CachedJob, cacheJobs, toRow } from '@/core/offline/caches';
import { updateJobOffline } from '@/core/offline/writers';
import type { MoveJobsOptions } from './flow/state';
import { loadJobsByIds, loadPendingOn } from './moveData';
import { MoveJobsFlow } from './MoveJobsFlow';
import { useMoveJobsFlow } from './useMoveJobsFlow';

const MOVE = { path: '/rest/v1/rpc/move_visits' };
const WEDNESDAY = '2025-04-09';
const backend = freshBackend();
const phone = homePhone(backend);

const idsOn = async (day: string) => (await loadPendingOn(people.owner.id, day)).map(({ id }) => id);

/**
 * The seeds are read at the time of the call, so a test that books another visit must call this
 * again to have it among them.
 */
const mondaysOptions = async () => ({
  visible: true,
  entry: 'moveDay' as const,
  date: MONDAY,
  seeds: await loadPendingOn(people.owner.id, MONDAY),
  businessTz: 'Australia/Brisbane',
  ownerId: people.owner.id,
  onSuccess: vi.fn(),
});

async function open(more: Partial<MoveJobsOptions> = {}) {
  const options = { ...(await mondaysOptions()), ...more };
  const hook = renderHook(useMoveJobsFlow, { initialProps: options });
  // With this flag off, React doesn't expect updates to be wrapped in `act`. State set by a late
  // answer renders on React's own schedule, and `until` waits for it.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  // A function, because each render replaces `current`; a result kept from earlier would hold old
  // state and old actions.
  const flow = () => hook.result.current;
  const shows = (state: Partial<ReturnType<typeof flow>>) => until(() => expect(flow()).toMatchObject(state));
  await shows({ loading: false });
  return {
    flow,
    shows,
    onSuccess: options.onSuccess,
    pick: async (day: string, choice: 'pickDay' | 'swap' = 'pickDay') => {
      await flow().chooseWhere(choice);
      await flow().pickDate(day);
    },
    // Two renders are needed: the flow has to see `visible` turn false before true counts as a new
    // opening.
    reopen: () => {
      hook.rerender({ ...options, visible: false });
      hook.rerender(options);
    },
  };
}

test.each([5, 50])('%i jobs: one read lists them, and three tell of a picked day', async (count) => {
  for (let i = 0; i < count; i += 1) await phone.book({ frequency: i % 2 ? 'Quarterly' : null });
  const { flow, pick } = await open();
  // Forgets the requests made while opening, so that the counts below start with the reload.
  backend.faults.reset();
  await flow().reload();
  expect(backend.faults.requests(JOBS_READ)).toHaveLength(1);
  await pick(TUESDAY);
  // One read from the reload plus three for the picked day make 4, with 5 jobs as with 50, so the
  // reads don't grow with the list.
  expect(backend.faults.requests(JOBS_READ)).toHaveLength(4);
});

test('a selection opens on the where step with those of its jobs that are still pending', async () => {
  // The third visit gets no name: it is pending but not preselected, so it must be missing from
  // the ticks.
  const [kept, gone] = [await phone.book(), await phone.book(), await phone.book()];
  // Read before the skip below, so these seeds still contain `gone` and the flow has to find out
  // for itself that it is no longer pending.
  const { seeds } = await mondaysOptions();
  await phone.sql("update jobs set status = 'skipped' where id = $1", [gone]);
  const { shows } = await open({ entry: 'selection', seeds, preselectIds: [kept, gone] });
  await shows({
    step: 1,
    furthest: 1,
    ticked: new Set([kept]),
    choices: ['pickDay', 'pushAlong', 'bestSpots'],
  });
});

test('a visit whose move still waits on the phone is listed where the run shows it, and can move on', async () => {
  const id = await phone.book();
  const [job] = await loadJobsByIds(people.owner.id, [id]);
  await cacheJobs([toRow(job!) as CachedJob]);
  // The change waits on the phone, so the server still has the visit on its old day while the seed
  // passed below already puts it on Tuesday.
  await updateJobOffline(id, { scheduled_date: TUESDAY }, job!.updated_at);
  const { flow, shows, pick } = await open({
    date: TUESDAY,
    seeds: [{ ...job!, scheduled_date: TUESDAY }],
  });
  await shows({ jobs: [expect.objectContaining({ id })] });
  await pick(WEDNESDAY);
  await flow().confirm();
  expect(await idsOn(WEDNESDAY)).toEqual([id]);
});

test('opened while the run is being read it lists what that finds; a later read leaves the ticks', async () => {
  const early = await phone.book();
  const options = await mondaysOptions();
  const late = await phone.book();
  // `options.seeds` holds only the early visit, these seeds hold both. Listing both proves that
  // the flow took the seeds that came with the end of the read.
  const { seeds } = await mondaysOptions();
  const { result, rerender } = renderHook(useMoveJobsFlow, { initialProps: { ...options, isReading: true } });
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  // Both sides are sorted, as the order of the list doesn't matter here.
  const lists = (...ids: string[]) =>
    until(() => expect(result.current.jobs.map(({ id }) => id).sort()).toEqual(ids.sort()));
  // Closes and reopens during the read, so the new opening has to wait for it too and shows as
  // loading.
  rerender({ ...options, isReading: true, visible: false });
  rerender({ ...options, isReading: true });
  expect(result.current.loading).toBe(true);
  rerender({ ...options, seeds, isReading: false });
  await lists(early, late);

  // Both visits start out ticked, so this unticks the late one. The read that follows while the
  // sheet is open must not tick it again.
  result.current.toggle(late);
  rerender({ ...options, seeds, isReading: true });
  rerender({ ...options, seeds, isReading: false });
  expect(result.current).toMatchObject({ loading: false, ticked: new Set([early]) });

  // This time the read begins while the sheet is closed. The next opening must start empty and
  // then list only the one seed that the read ends with, not the two from before.
  rerender({ ...options, seeds, visible: false, isReading: true });
  rerender({ ...options, seeds, isReading: true });
  await until(() => expect(result.current).toMatchObject({ loading: true, jobs: [] }));
  rerender({ ...options, seeds: seeds.slice(0, 1), isReading: false });
  await lists(seeds[0]!.id);
});

test('unticking a job drops a swap and a worked-out plan, but plans a picked day again', async () => {
  // Two visits on Monday and one on Tuesday, so that the swap has something on both days.
  const [first] = [await phone.book(), await phone.book(), await phone.book({ scheduled_date: TUESDAY })];
  const { flow, shows, pick } = await open();
  await pick(TUESDAY, 'swap');
  flow().proceedToMove();
  await shows({ step: 2 });
  flow().toggle(first);
  await shows({ choice: null, target: null, dayPlan: null, furthest: 1 });

  await flow().chooseWhere('bestSpots');
  await shows({ choice: 'bestSpots', furthest: 2 });
  // The first toggle unticked this job, so this one ticks it again; that drops the worked-out plan
  // just the same.
  flow().toggle(first);
  await shows({ choice: null, plan: null, planMoves: [], furthest: 1 });

  await pick(TUESDAY);
  flow().toggle(first);
  // The third toggle leaves one of Monday's two jobs ticked, hence one move. The picked day stays
  // and its plan is made anew.
  await until(() => expect(flow().dayPlan?.moves).toHaveLength(1));
});

test('the day that was tapped last counts, though an earlier one answers later', async () => {
  const id = await phone.book();
  const { flow, pick } = await open();
  await flow().chooseWhere('pickDay');
  const before = backend.faults.requests(JOBS_READ).length;
  const slow = backend.faults.next(JOBS_READ, 'stall');
  const tuesday = flow().pickDate(TUESDAY);
  // Waits until Tuesday's reads are under way. Otherwise the stall could catch a read for
  // Wednesday, and the two answers would not arrive in the wrong order.
  await until(() => expect(backend.faults.requests(JOBS_READ).length).toBeGreaterThanOrEqual(before + 2));
  await pick(WEDNESDAY);
  // Tuesday's answer is let through only after Wednesday's pick has finished, so it comes last and
  // must be ignored.
  slow.release();
  await tuesday;
  await flow().confirm();
  expect(await idsOn(WEDNESDAY)).toEqual([id]);
});

test('offline nothing is written, and a double tap moves once', async () => {
  await phone.book();
  const { flow, shows, pick, onSuccess } = await open();
  await pick(TUESDAY);
  phone.setOnline(false);
  await flow().confirm();
  await shows({ moveError: expect.stringContaining('needs internet'), outcome: null });

  phone.setOnline(true);
  // Both calls start in the same turn, before React can render a busy state between them, so a
  // disabled button alone would not stop the second.
  await Promise.all([flow().confirm(), flow().confirm()]);
  await shows({ step: 3, canUndo: true, moveError: null });
  // The count also covers the offline try above, which must not have sent a request.
  expect(backend.faults.requests(MOVE)).toHaveLength(1);
  expect(onSuccess).toHaveBeenCalledOnce();
});

test('a move or an undo that fails says why, and can be tried again', async () => {
  const id = await phone.book();
  const { flow, shows, pick } = await open();
  await pick(TUESDAY);
  // Fails just the next move request, so the try after it goes through. The message in the body is
  // the text the user is expected to see.
  const refuse = () =>
    backend.faults.next(MOVE, { status: 400, body: { code: 'P0001', message: 'Not today' } });
  refuse();
  await flow().confirm();
  await shows({ moveError: 'Not today', outcome: null, busy: false });
  await flow().confirm();
  await shows({ step: 3, moveError: null });

  refuse();
  // A failed undo resolves to false instead of throwing, and `canUndo` stays true so that it can
  // be repeated.
  expect(await flow().undo()).toBe(false);
  await shows({ undoError: 'Not today', canUndo: true, undoing: false });
  expect(await flow().undo()).toBe(true);
  expect(await idsOn(MONDAY)).toEqual([id]);
});

test('an undo that ends after the sheet was opened again reloads the caller, and shows nothing', async () => {
  const id = await phone.book();
  const { flow, shows, pick, reopen, onSuccess } = await open();
  await pick(TUESDAY);
  await flow().confirm();
  // An undo goes through the same `move_visits` call as a move, so this stalls the undo.
  const slow = backend.faults.next(MOVE, 'stall');
  const undone = flow().undo();
  await shows({ undoing: true });
  reopen();
  await shows({ loading: false, step: 0, undoing: false });
  slow.release();
  expect(await undone).toBe(true);
  await shows({ outcome: null, undoResult: null });
  expect(await idsOn(MONDAY)).toEqual([id]);
  // Once for the move and once for the undo: the caller's data changed both times, even though the
  // new opening shows no result of the undo.
  expect(onSuccess).toHaveBeenCalledTimes(2);
});

test('the sheet stays open during a move, then hands the moved visits over for telling their clients', async () => {
  const id = await phone.book();
  const { seeds, ...options } = await mondaysOptions();
  const [onClose, onNotify] = [vi.fn(), vi.fn()];
  render(<MoveJobsFlow {...options} jobs={seeds} crewNames={{}} onClose={onClose} onNotify={onNotify} />);
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  // `getByRole` throws while the button is missing, so `until` tries again and the click happens
  // once it is there.
  const tap = (name: string | RegExp) => until(() => screen.getByRole('button', { name }).click());
  await tap('Next');
  await tap(/push the rest along/);
  const slow = backend.faults.next(MOVE, 'stall');
  await tap('Move 1 job');
  // The busy button shows that the move is under way; only then does tapping Close test that the
  // sheet stays open.
  await until(() => screen.getByRole('button', { busy: true }));
  await tap('Close');
  expect(onClose).not.toHaveBeenCalled();

  slow.release();
  await tap('Tell this client');
  expect(onClose).toHaveBeenCalledOnce();
  // `previousDate` is the day the visit was moved from, which the visit itself no longer holds
  // after the move.
  expect(onNotify).toHaveBeenCalledWith([{ id, previousDate: MONDAY }]);
});

test('the picked day tells how many jobs it will have, and when the next visit is', async () => {
  const [first] = [
    await phone.book({ frequency: 'Weekly', fixed_start_time: '09:00' }),
    await phone.book({ fixed_start_time: '09:15' }),
  ];
  const { seeds, ...options } = await mondaysOptions();
  render(<MoveJobsFlow {...options} jobs={seeds} crewNames={{}} onClose={vi.fn()} />);
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  const tap = (name: string | RegExp) => until(() => screen.getByRole('button', { name }).click());
  await tap('Next');
  await tap(/^Pick a day/);
  // The word boundaries match 8 as a whole number, so a label with 18 or 28 doesn't count.
  await tap(/^Tue.*\b8\b/);
  await until(() => screen.getByText(/Tue 8 Apr will have 1 job\./));
  // The weekly visit is on Monday 7 April, so the one after it falls on the 14th.
  await until(() => screen.getByText('Their next visit stays on Mon 14 Apr.'));
  // Moves the follow-up behind the flow's back. Picking Wednesday must then show the 15th, which
  // an answer kept from Tuesday's pick would not.
  await phone.sql("update jobs set scheduled_date = '2025-04-15' where recurrence_source_id = $1", [first]);
  await tap(/^Wed.*\b9\b/);
  await until(() => screen.getByText('Their next visit stays on Tue 15 Apr.'));
});

test("visits at a landlord's houses are listed with their addresses", async () => {
  const client = aClient({ name: 'Lou Lang' });
  // Both houses belong to one client, so the name alone can't tell the two visits apart.
  const houses = ['4 Mill Rd', '6 Mill Rd'].map((address_text) => ({
    id: crypto.randomUUID(),
    user_id: people.owner.id,
    client_id: client.id,
    address_text,
  }));
  await backend.insert('clients', [client]);
  await backend.insert('client_properties', houses);
  // The jobs refer to the client and the houses by id, so they are inserted last.
  await backend.insert(
    'jobs',
    houses.map(({ id, address_text }) =>
      aJob({
        client_id: client.id,
        scheduled_date: MONDAY,
        property_id: id,
        location_address: address_text,
      }),
    ),
  );
  const { seeds, ...options } = await mondaysOptions();
  render(<MoveJobsFlow {...options} jobs={seeds} crewNames={{}} onClose={vi.fn()} />);
  await screen.findByRole('checkbox', { name: /^Lou Lang, .*4 Mill Rd/ });
  await screen.findByRole('checkbox', { name: /^Lou Lang, .*6 Mill Rd/ });
});
