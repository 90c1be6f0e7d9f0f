import { expect, onTestFinished, test, vi } from 'vitest';
import type { Row } from '@/core/database';
import { mergeServerJobs } from '@/core/offline/caches';
import { syncOfflineActions } from '@/core/offline/replay';
import { formatJobFromDB, type Job } from '@/jobs/job';
import { queueJobChange, writeJob } from '@/jobs/writes/writeJob';
import { day } from '../../../supabase/tests/visits';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { loadOpenVisits } from './assignData';
import { loadAssignDay } from './assignDay';
import { executeAssign, undoAssign } from './executeAssign';
import { planAssign } from './planAssign';
import { changeRunHelper, jobsWithChangeableHelper } from './runHelper';

const backend = freshBackend();
const phone = freshPhone(backend);
const { owner, office, crew } = people;
const UPDATE = { method: 'PATCH', path: '/rest/v1/jobs' };
const READ = { method: 'GET', path: '/rest/v1/jobs' };

const book = async (fields: Partial<Row<'jobs'>> = {}) =>
  formatJobFromDB(await phone.job({ assigned_to: owner.id, ...fields }));
const bookThree = async () => [await book(), await book(), await book()] as const;
const giveToCrew = (jobs: readonly Job[]) =>
  executeAssign(planAssign('give', jobs, { id: crew.id, name: '' }, String).changes, owner.id);
const leadsOf = (jobs: readonly Job[]) =>
  Promise.all(jobs.map(async ({ id }) => (await phone.read(id)).assigned_to));
const reasons = ({ left }: { left: { reason: string }[] }) => left.map(({ reason }) => reason);

test('a job costs one read and one update, and undo leaves what was finished meanwhile', async () => {
  const jobs = await bookThree();
  backend.faults.reset();
  const { changed } = await giveToCrew(jobs);
  expect([READ, UPDATE].map((match) => backend.faults.requests(match).length)).toEqual([3, 3]);
  expect(await leadsOf(jobs)).toEqual([crew.id, crew.id, crew.id]);

  await phone.elsewhere(jobs[1].id, { status: 'completed' });
  const undone = await undoAssign(owner.id, changed);
  expect(undone.restored).toEqual([changed[0], changed[2]]);
  expect(reasons(undone)).toEqual(['This job changed on another device, so it was left alone.']);
  expect(await leadsOf(jobs)).toEqual([owner.id, crew.id, owner.id]);
});

test('a job that its worker left unfinished goes to somebody else', async () => {
  const job = await book({ started_at: `${day(0)}T08:00Z`, completed_at: `${day(0)}T08:04Z` });
  expect((await giveToCrew([job])).left).toEqual([]);
});

test('a job that changed before the read, or between read and update, is left and the run goes on', async () => {
  const jobs = await bookThree();
  await phone.elsewhere(jobs[1].id, { notes: 'Gate code' });
  backend.faults.reset();
  const held = backend.faults.next({ ...UPDATE, body: crew.id }, 'stall');
  const run = giveToCrew(jobs);
  await expect.poll(() => backend.faults.requests(UPDATE)).toHaveLength(1);
  await phone.elsewhere(jobs[0].id, { notes: 'Dog' });
  held.release();
  expect(reasons(await run)).toEqual(Array(2).fill(expect.stringContaining('updated since')));
  expect(await leadsOf(jobs)).toEqual([owner.id, owner.id, crew.id]);
});

test.each([
  ['lost-answer', 2, []],
  ['cut', 1, [expect.stringContaining('No connection')]],
] as const)('%s at the second update: %i changed, and the run stops', async (fault, count, failed) => {
  const jobs = await bookThree();
  backend.faults.next(UPDATE, fault, { nth: 2 });
  const outcome = await giveToCrew(jobs);
  expect(outcome).toMatchObject({ stopped: true, unknown: 0, changed: { length: count } });
  expect(reasons(outcome)).toEqual([...failed, 'Not changed: it stopped early.']);
  expect((await leadsOf(jobs)).filter((id) => id === crew.id)).toHaveLength(count);
});

test('a write that can’t be looked up again counts as unknown', async () => {
  const job = await book();
  backend.faults.next(UPDATE, 'lost-answer');
  backend.faults.next(READ, { status: 400, body: { message: 'No' } }, { nth: 2, times: Infinity });
  expect(await giveToCrew([job])).toMatchObject({ changed: [], stopped: true, unknown: 1 });
});

test('on a slow clock the job still gets a later version', async () => {
  const job = await book();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(job.updated_at!) - 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  await giveToCrew([job]);
  expect(Date.parse((await phone.read(job.id)).updated_at)).toBeGreaterThan(Date.parse(job.updated_at!));
});

test('the member’s own changes are sent first, and are no conflict', async () => {
  const jobs = await bookThree();
  await mergeServerJobs(await Promise.all(jobs.map(({ id }) => phone.read(id))));
  await writeJob({ id: jobs[0].id, patch: { notes: 'Dog' }, known: jobs[0].updated_at });
  await queueJobChange({ id: jobs[1].id, patch: { notes: 'Gate code' }, known: jobs[1].updated_at });
  const { changed, left } = await giveToCrew(jobs);
  expect(left).toEqual([]);
  await queueJobChange({ id: jobs[2].id, patch: { notes: 'Call first' } });
  expect((await undoAssign(owner.id, changed)).left).toEqual([]);
  const rows = await Promise.all(jobs.map(({ id }) => phone.read(id)));
  expect(rows.map(({ notes }) => notes)).toEqual(['Dog', 'Gate code', 'Call first']);
});

test('the day’s jobs are read with the crew that the member gave them offline', async () => {
  const job = await book();
  await queueJobChange({ id: job.id, patch: { helper_id: crew.id }, known: job.updated_at });
  const { jobs } = await loadAssignDay(job.scheduled_date!, [job]);
  expect(jobs).toMatchObject([{ helper_id: crew.id }]);
});

test('open visits are the recent ones that nobody has left', async () => {
  const ids = [...(await bookThree()), await book()].map(({ id }) => id);
  const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();
  const stays = [
    { arrived_at: ago(11) },
    { arrived_at: ago(13) },
    { arrived_at: ago(2), departed_at: ago(1) },
    { arrived_at: ago(2), corrected_departed_at: ago(1) },
  ];
  await backend.insert(
    'job_time_logs',
    stays.map((stay, i) => ({ user_id: owner.id, worker_id: crew.id, job_id: ids[i]!, ...stay })),
  );
  expect([...(await loadOpenVisits(owner.id, ids))]).toEqual([ids[0]]);
});

test.each([
  ['is cut', 'cut', false, 'fetch failed'],
  ['loses its answer', 'lost-answer', false, 'Cora added to 2 jobs.'],
  ['loses its answer and can’t be looked up', 'lost-answer', true, 'Could not confirm 2 jobs.'],
] as const)('a call for a helper that %s', async (_case, fault, isUnreadable, result) => {
  const run = [await book(), await book(), await book({ helper_id: office.id })];
  const key = { businessId: owner.id, memberId: owner.id, scheduledDate: run[0]!.scheduled_date! };
  backend.faults.next({ path: '/rest/v1/rpc/bulk_assign_helper' }, fault);
  if (isUnreadable) backend.faults.next(READ, 'cut', { times: Infinity });
  const change = { ...key, run, helper: { id: crew.id, name: 'Cora' }, replaces: false, isOffline: false };
  expect(await changeRunHelper(change).catch((failure: Error) => failure.message)).toContain(result);
});

test('a helper added offline lands on the owner’s run, of which the office has no part', async () => {
  const jobs = [
    await book({ assigned_to: null }),
    await book({ helper_id: office.id }),
    await book({ payment_status: 'paid' }),
    await book({ assigned_to: crew.id }),
  ];
  const key = { businessId: owner.id, memberId: owner.id, scheduledDate: jobs[0]!.scheduled_date! };
  expect(jobsWithChangeableHelper(jobs, { ...key, memberId: office.id })).toEqual([]);

  const change = {
    ...key,
    run: jobsWithChangeableHelper(jobs, key),
    helper: { id: crew.id, name: 'Cora' },
    replaces: false,
  };
  expect(await changeRunHelper({ ...change, isOffline: true })).toMatch(/^Cora added to 1 job\..* Will sync/);
  await syncOfflineActions();
  expect(await Promise.all(jobs.map(({ id }) => phone.read(id)))).toMatchObject([
    { assigned_to: owner.id, helper_id: crew.id },
    { helper_id: office.id },
    { helper_id: null },
    { helper_id: null },
  ]);
});
