import { beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedCountry, setCachedRole } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { day, visitsOf } from '../../../supabase/tests/visits.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { aJob } from '../../../tests/support/records.ts';
import type { OptimizeRouteResult } from '../optimiser/types';
import { canLockJob, minutesToClock, optimiseLockNotice, saveReorderLocks, saveSingleLock } from './jobLocks';

const backend = freshBackend();
const phone = freshPhone(backend);

/** The user's answers, in order. A further question fails the test. */
let answers: ('one' | 'following' | 'cancel')[] = [];
beforeEach(() => {
  setCachedCountry('US');
  answers = [];
  __registerDialogHost(() => {
    const answer = answers.shift();
    if (!answer) throw new Error('Nobody expected a question');
    return Promise.resolve({ one: 0, following: 1, cancel: null }[answer]);
  });
});

const lockOf = async ({ id }: { id: string }) => (await phone.read(id)).fixed_start_time;
const locksOfSeries = async ({ client_id }: { client_id: string | null }) =>
  (await visitsOf(backend.regions.AU.db, client_id)).map((visit) => visit.fixed_start_time);
const weekly = { frequency: 'Weekly', scheduled_date: day(0) };

test.each([
  ['the owner, before a visit', 'admin', { payment_status: 'prepaid' }, true],
  ['the office', 'office', {}, true],
  ['the crew', 'operator', {}, false],
  ['a started visit', 'admin', { started_at: day(0) }, false],
  ['one that was started before it was moved', 'admin', { started_at: '2025-01-03T08:00:00Z' }, true],
  ['a visit that was paid', 'admin', { payment_status: 'paid' }, false],
  ['a skipped visit', 'admin', { status: 'skipped' }, false],
  ['one that only the phone has', 'admin', { status: 'pending_sync' }, false],
] as const)('who can lock what: %s', (_case, role, fields, can) => {
  setCachedRole(role);
  expect(canLockJob({ ...aJob(), ...fields })).toBe(can);
  clearAllAuthCaches();
});

test('a job is locked and unlocked, and its later visits are asked about only when its time changes', async () => {
  const job = await phone.job({ ...weekly, fixed_start_time: '07:30' });
  expect(await saveSingleLock(job, '07:30')).toBe(true);
  answers = ['one'];
  expect(await saveSingleLock(job, null)).toBe(true);
  expect(await lockOf(job)).toBeNull();
  expect(phone.toasts).toEqual(['Locked at 7:30 AM.', 'Unlocked.']);
});

test('all that follow take the time over', async () => {
  const job = await phone.job(weekly);
  answers = ['following'];
  expect(await saveSingleLock(job, '14:30')).toBe(true);
  expect(await locksOfSeries(job)).toEqual(Array(9).fill('14:30'));
});

test('without a network the lock is kept, shown and sent later, with the series', async () => {
  const job = await phone.job(weekly);
  backend.faults.next({ path: '/rest/v1/jobs' }, 'cut');
  answers = ['following'];
  expect(await saveSingleLock(job, '14:30')).toBe(true);
  expect(phone.toasts).toEqual(['Saved offline — will sync when signal returns.']);
  expect(await getCachedJobs()).toMatchObject([{ fixed_start_time: '14:30' }]);
  await syncOfflineActions();
  await vi.waitFor(async () => expect(await locksOfSeries(job)).toEqual(Array(9).fill('14:30')));
});

test('a lock that the backend lets nobody write is not reported as saved', async () => {
  const job = await phone.job();
  await phone.signIn('stranger');
  expect(await saveSingleLock(job, '14:30')).toBe(false);
  expect(phone.toasts).toEqual(["Couldn't save the lock. Nothing else was changed."]);
  expect(await getQueue()).toEqual([]);
});

test('locks of a new order: whoever turns back at a question leaves all as it was', async () => {
  const jobs = [await phone.job(), await phone.job(weekly)];
  answers = ['cancel'];
  expect(await saveReorderLocks(jobs.map((job) => ({ job, time: '08:00' })))).toBe(false);
  expect(await Promise.all(jobs.map(lockOf))).toEqual([null, null]);
  expect(phone.toasts).toEqual(['Nothing was saved. Your order and locks are as they were.']);
});

test('locks of a new order: the first that fails is the last that is tried', async () => {
  const [first, last] = [await phone.job(), await phone.job()];
  const deleted = aJob();
  const changes = [first, deleted, last].map((job) => ({ job, time: '08:00' }));
  expect(await saveReorderLocks(changes)).toBe(false);
  expect(await Promise.all([first, last].map(lockOf))).toEqual(['08:00', null]);
  expect(await saveReorderLocks(changes.slice(1))).toBe(false);
  expect(phone.toasts).toEqual([
    expect.stringMatching(/^Some locks were saved, but not all/),
    expect.stringMatching(/^Couldn't save the lock/),
  ]);
});

test.each<[string, Partial<OptimizeRouteResult>, string, boolean]>([
  [
    'nothing done',
    { reason: 'lock_too_tight', lockId: 'j1', lockTime: '09:00', overdue: { lockId: 'j2', lockTime: null } },
    'The 9:00 AM lock on job j1 clashes with another lock or with work already started. The order was not changed. Unlock it, or mark the started work done, to optimise the rest.',
    true,
  ],
  [
    'two notes',
    { overdue: { lockId: 'j1', lockTime: '07:00:00' }, spill: { lockId: 'j2', lockTime: '09:00', count: 2 } },
    "The 7:00 AM lock on job j1 has passed and the job isn't started, so it is kept next in the run. 2 jobs don't fit before your 9:00 AM lock and are placed after it.",
    false,
  ],
  ['nothing to tell', { reason: 'lock_too_tight' }, '', false],
])('what the optimiser tells: %s', (_case, result, text, isError) => {
  expect(optimiseLockNotice(result, (id) => `job ${id}`)).toEqual({ text, isError });
});

test.each([
  [0, '00:00'],
  [90.4, '01:30'],
  [1439.5, null],
  [-0.1, null],
  [NaN, null],
  [undefined, null],
])('minute %s of a day is %s', (minute, clock) => {
  expect(minutesToClock(minute)).toBe(clock);
});
