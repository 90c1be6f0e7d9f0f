import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Row } from '../../../local/rows';
import { day, offsetOf, visitsOf } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches } from '@/core/identity';
import { isOfflineFailure } from '@/core/net';
import { clearDataCaches, getCachedJobs, mergeServerJobs } from '@/core/offline/caches';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { markJobPaidNoInvoice } from '@/invoicing/markPaid';
import { storage } from '@/platform/storage';
import { writeJobLock } from '@/scheduling/locks/jobLocks';
import { editOf, type JobEdit, withLines } from '../editor/edit';
import { saveEdit } from '../editor/saveEdit';
import { formatJobFromDB } from '../job';
import { moveJob } from '../series/moveJob';
import { noteTap, queueInterruptedTaps } from './tapJournal';
import type { JobChange } from './types';
import { writeJob } from './writeJob';
import { updateJobsOnline, writeJobsOnline } from './writeOnline';

const backend = freshBackend();
const phone = freshPhone(backend);
const WRITE = { method: 'PATCH', path: '/rest/v1/jobs' };

type Job = Row<'jobs'>;

beforeEach(() => {
  setOnline(true);
  __registerDialogHost(async () => true);
});

const book = (fields: Partial<Job> = {}) => phone.job({ scheduled_date: day(0), ...fields });
const done = ({ id }: Job) =>
  writeJob({ id, patch: { status: 'completed', completed_at: new Date().toISOString() } });

function edit(job: Job, changes: Partial<JobEdit>) {
  const opened = editOf(job, true);
  const editing = { job, opened, edit: { ...opened, ...changes }, isBusinessSide: true, team: [] };
  const steps = { onWriting() {}, onClientNoteSaved() {}, onPartlySaved() {} };
  return saveEdit({ ...editing, savedClientNote: null }, steps);
}
const price = (job: Job, amount: number) =>
  edit(job, withLines([{ id: 'primary', description: 'Lawn mowing', rate: amount, amount }]));
const move = (job: Job, scope: 'this_one' | 'all_following' = 'this_one') =>
  moveJob({ job: formatJobFromDB(job), toDate: day(1), scope });

/** Goes online again. All waiting changes must arrive, without a message about a conflict. */
async function reconnect() {
  phone.toasts.length = 0;
  setOnline(true);
  await syncOfflineActions();
  expect(await getQueue()).toEqual([]);
  expect(phone.toasts).toEqual([]);
}

test('a tap that a kill interrupted is sent although the start’s replay is under way already', async () => {
  const [earlier, tapped] = [await book(), await book()];
  await mergeServerJobs([earlier, tapped]);
  setOnline(false);
  await done(earlier);
  setOnline(true);
  noteTap([{ id: tapped.id, patch: { status: 'completed' } }]);

  const stalled = backend.faults.next(WRITE, 'stall');
  const replay = syncOfflineActions();
  await expect.poll(() => backend.faults.requests(WRITE)).toHaveLength(1);
  await queueInterruptedTaps();
  stalled.release();
  await replay;
  await expect.poll(getQueue).toEqual([]);
  expect(await phone.read(tapped.id)).toMatchObject({ status: 'completed' });
});

test('a note that arrives after the app has given up on it leaves the member’s next one', async () => {
  const { id } = await book();
  const outward = globalThis.fetch;
  let arrive: (() => Promise<Response>) | undefined;
  const way = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    if (arrive || init?.method !== 'PATCH') return outward(address, init);
    arrive = () => outward(address, { ...init, signal: null });
    throw new TypeError('fetch failed');
  });
  expect(await writeJob({ id, patch: { notes: 'Side gate' } })).toBe('queued');
  expect(await writeJob({ id, patch: { notes: 'Back gate' } })).toBe('sent');
  way.mockRestore();
  expect((await arrive!()).ok).toBe(true);
  expect(await phone.read(id)).toMatchObject({ notes: 'Back gate' });
});

test.each<[string, Partial<Job>, Partial<Job>]>([
  ['a note', { notes: 'Side gate' }, { notes: 'Beware of the dog' }],
  ['a skip', { status: 'skipped' }, { status: 'completed' }],
])('%s that a kill interrupted leaves what others changed since', async (_name, patch, theirs) => {
  const { id } = await book();
  noteTap([{ id, patch }]);
  await phone.elsewhere(id, theirs);
  await mergeServerJobs([await phone.read(id)]);

  await queueInterruptedTaps();
  await syncOfflineActions();
  await expect.poll(() => phone.toasts).toHaveLength(1);
  expect(await phone.read(id)).toMatchObject(theirs);
});

test('a price whose answer a kill has lost carries no note over what others noted since', async () => {
  const { id } = await book();
  const note = { id, patch: { notes: 'Side gate' } };
  noteTap([{ id, patch: { price: 130 } }]);
  noteTap([note]);
  await phone.elsewhere(id, { price: 130 });
  await phone.elsewhere(id, { notes: 'Beware of the dog' });
  await mergeServerJobs([await phone.read(id)]);

  await queueInterruptedTaps();
  await syncOfflineActions();
  await expect.poll(getQueue).toEqual([]);
  expect(await phone.read(id)).toMatchObject({ price: 130, notes: 'Beware of the dog' });
});

// Each write builds on the job as the screen first loaded it.
describe.each<[string, (job: Job) => Promise<unknown>, Partial<Job>]>([
  ['a price', (job) => price(job, 130), { price: 130 }],
  ['a note', (job) => edit(job, { visitNote: 'Side gate' }), { notes: 'Side gate' }],
  ['a lock', (job) => writeJobLock(job, '07:30', 'this_one', job.user_id), { fixed_start_time: '07:30' }],
  ['a move', move, { scheduled_date: day(1) }],
  ['a payment', (job) => markJobPaidNoInvoice(job.id), { payment_status: 'paid' }],
  [
    'a filtered update',
    (job) =>
      updateJobsOnline(
        ({ id }) => id === job.id,
        { notes: 'All' },
        (update) => update.eq('id', job.id),
      ),
    { notes: 'All' },
  ],
])('%s saved online', (_name, save, row) => {
  test('is no conflict for a Done without signal', async () => {
    const job = await book();
    await save(job);
    setOnline(false);
    expect(await done(job)).toBe('queued');
    await reconnect();
    expect(await phone.read(job.id)).toMatchObject({ ...row, status: 'completed' });
  });

  test('doesn’t cost a change that still waits', async () => {
    const job = await book();
    setOnline(false);
    await writeJob({ id: job.id, patch: { description: 'Front only' } });
    setOnline(true);
    await save(job);
    await reconnect();
    expect(await phone.read(job.id)).toMatchObject({ ...row, description: 'Front only' });
  });
});

test.each<[string, boolean, Partial<Job>]>([
  ['A Done', true, {}],
  ['An offline Done', false, {}],
  ['An offline Done with a price', false, { price: 130 }],
])(
  '%s counts on its day though a note’s answer was lost before others moved the job',
  async (_what, isOnline, typed) => {
    const job = await book();
    backend.faults.next(WRITE, 'lost-answer');
    expect(await writeJob({ id: job.id, patch: { notes: 'Side gate' } })).toBe('queued');
    await phone.elsewhere(job.id, { scheduled_date: day(3) });
    setOnline(isOnline);
    if (typed.price) await writeJob({ id: job.id, patch: typed });
    await done(job);
    await reconnect();
    const expected = { ...typed, notes: 'Side gate', status: 'completed', scheduled_date: day(0) };
    expect(await phone.read(job.id)).toMatchObject(expected);
  },
);

test('a price that landed unanswered can be corrected, and the job finished', async () => {
  const job = await book();
  backend.faults.next(WRITE, 'lost-answer');
  await price(job, 130);
  setOnline(false);
  await price({ ...job, price: 130 }, 140);
  await done(job);
  await reconnect();
  expect(await phone.read(job.id)).toMatchObject({ price: 140, status: 'completed' });
});

test('a Done that the phone could not keep is queued when it is tapped again', async () => {
  const job = await book();
  setOnline(false);
  const { set } = storage;
  const full = vi
    .spyOn(storage, 'set')
    .mockImplementation((key, text) =>
      key === 'tavrel_pending_actions' ? Promise.reject(new Error('full')) : set(key, text),
    );
  await expect(done(job)).rejects.toThrow("Couldn't save this change");
  full.mockRestore();
  expect(await done(job)).toBe('queued');
  await reconnect();
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed' });
});

test.each(['nobody', 'office'] as const)(
  'taps on a stalled line stay their member’s when %s is signed in next',
  async (next) => {
    const job = await book();
    backend.faults.next(WRITE, 'stall');
    const taps = [writeJob({ id: job.id, patch: { notes: 'Gate' } }), done(job)];
    await vi.waitFor(() => expect(backend.faults.requests(WRITE)).toHaveLength(1));
    clearAllAuthCaches();
    await clearDataCaches();
    if (next === 'office') await phone.signIn('office');
    backend.faults.reset();

    expect(await Promise.all(taps)).toEqual(['queued', 'queued']);
    await syncOfflineActions();
    expect(await phone.read(job.id)).toEqual(job);
    expect((await getQueue()).map(({ userId }) => userId)).toEqual([people.owner.id, people.owner.id]);
    await phone.signIn('owner');
    await reconnect();
    expect(await phone.read(job.id)).toMatchObject({ notes: 'Gate', status: 'completed' });
  },
);

describe.each<[string, (job: Job) => Promise<unknown>, number[]]>([
  ['moved with all that follow', (job) => move(job, 'all_following'), [1, 8, 15]],
  ['no longer repeated', (job) => edit(job, { frequency: null }), [0]],
])('a visit that was %s offline', (_how, change, days) => {
  test.each(['offline', 'online', 'while the series can’t be reached'])(
    'takes its series along though it is done %s',
    async (when) => {
      const job = await book({ frequency: 'Weekly' });
      setOnline(false);
      await change(job);
      setOnline(when !== 'offline');
      if (when.startsWith('while')) backend.faults.next({ path: /sweep/ }, 'cut', { times: Infinity });
      expect(await done(job)).toBe(when === 'online' ? 'sent' : 'queued');
      backend.faults.reset();
      await reconnect();

      const visits = await visitsOf(backend.regions.AU.db, job.client_id);
      expect(visits.slice(0, 3).map((visit) => offsetOf(visit.scheduled_date!))).toEqual(days);
      expect(visits[0]!.status).toBe('completed');
    },
  );
});

describe.each([
  ['with a signal', true],
  ['without a signal', false],
])('%s', (_where, isOnline) => {
  test('a Done on a visit that the office has skipped is refused, but brings its hours', async () => {
    const times = { started_at: '2025-03-01T08:00:00+00:00', completed_at: '2025-03-01T09:00:00+00:00' };
    const { started_at, completed_at } = times;
    const { id } = await book({ scheduled_date: '2025-03-01', assigned_to: people.crew.id, started_at });
    const stored = await phone.read(id);
    await phone.signIn('crew');
    await mergeServerJobs([stored]);
    await phone.elsewhere(id, { status: 'skipped' });
    setOnline(isOnline);
    const written = await writeJob({ id, patch: { status: 'completed', completed_at } });
    expect(written).toBe(isOnline ? 'refused' : 'queued');
    setOnline(true);
    await syncOfflineActions();
    const owner = await backend.clientFor('owner');
    const stays = owner.from('job_time_logs').select('started_at:arrived_at, completed_at:departed_at');
    expect((await stays.match({ job_id: id, is_former: true }).throwOnError()).data).toEqual([times]);
  });

  test('a later visit’s own time stands against what its series still has to follow', async () => {
    const job = await book({ frequency: 'Weekly' });
    const [, next] = await visitsOf(backend.regions.AU.db, job.client_id);
    const later = await phone.read(next!.id);
    await mergeServerJobs([job, later]);
    backend.faults.next({ path: /sweep/ }, 'cut', { times: Infinity });
    await writeJobLock(job, '07:30', 'all_following', job.user_id);
    backend.faults.reset();
    setOnline(isOnline);
    await writeJobLock(later, '09:00', 'this_one', job.user_id);
    await reconnect();
    const fixedTimes = async () =>
      (await visitsOf(backend.regions.AU.db, job.client_id))
        .slice(0, 3)
        .map((visit) => visit.fixed_start_time);
    await expect.poll(fixedTimes).toEqual(['07:30', '09:00', '07:30']);
  });
});

test('what is never queued isn’t tried while a change of its job can’t be sent', async () => {
  const job = await book();
  backend.faults.next(WRITE, 'cut', { times: Infinity });
  await done(job);
  const charge = vi.fn(async () => {});
  await expect(writeJobsOnline([job.id], charge)).rejects.toSatisfy(isOfflineFailure);
  expect(charge).not.toHaveBeenCalled();
});

test.each<[string, Partial<JobChange>]>([
  ['a start', { patch: { started_at: new Date().toISOString() }, whilePending: true }],
  ['a skip', { patch: { status: 'skipped' } }],
  ['a note', { patch: { notes: 'Side gate' } }],
])('%s is not called saved on a visit that was deleted elsewhere', async (_name, change) => {
  const { id } = await book();
  await phone.elsewhere(id, { archived: true });
  expect(await writeJob({ id, patch: {}, ...change })).toBe('refused');
});

test('the answer brings a colleague’s change into the phone’s copy, which keeps its client', async () => {
  const row = await book();
  await mergeServerJobs([{ ...row, clients: { name: 'Ada' } }]);
  await phone.elsewhere(row.id, { price: 99 });
  await writeJob({ id: row.id, patch: { notes: 'Gate' } });
  expect(await getCachedJobs()).toMatchObject([{ price: 99, notes: 'Gate', clients: { name: 'Ada' } }]);
});
