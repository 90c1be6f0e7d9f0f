import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { setCachedRole, whenAuthCachePersisted } from '@/core/identity';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { kmNorth } from '../../../tests/support/runs.ts';
import { runMileageBackground, runMileageMaintenance } from './backgroundMaintenance';
import { markMileageDaysDirty } from './dirtyDays';
import { handMileageFencesTo, queueMileageFence } from './fenceInbox';
import { LEGS_KEY, RECORDER_OWNER_KEY } from './recorderKeys';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner } = people;
const READ = { method: 'GET', path: '/rest/v1/jobs' };
const WRITE = { method: 'POST', path: '/rest/v1/mileage_trips' };

/** Adds a completed job on each of these days of January */
async function work(...days: string[]) {
  const client = aClient(kmNorth(4));
  await backend.insert('clients', [client]);
  const jobs = days.map((day) =>
    aJob({ client_id: client.id, status: 'completed', scheduled_date: `2025-01-${day}` }),
  );
  await backend.insert('jobs', jobs);
  await markMileageDaysDirty(jobs.map((job) => job.scheduled_date!));
}

const atMinute = (minute: number) =>
  setClock(`2025-01-07T13:${String(minute).padStart(2, '0')}[Australia/Brisbane]`);
/** The days of January that have trips */
const planned = async () => [...new Set((await log.trips()).map(({ trip_date }) => trip_date.slice(-2)))];
const requestTo = (call: object) => vi.waitFor(() => expect(backend.faults.requests(call)).not.toEqual([]));

test('one day at a time is planned anew, those that wait longest first, until nothing has changed', async () => {
  await work('06', '05', '08');
  expect(await runMileageBackground()).toBe(true);
  expect(await planned()).toEqual(['05']);
  expect(await runMileageBackground()).toBe(false);

  atMinute(0);
  backend.faults.next(WRITE, 'cut');
  expect(await runMileageBackground()).toBe(false);
  await markMileageDaysDirty(['2025-01-05']);
  atMinute(5);
  expect(await runMileageBackground()).toBe(true); // the 5th again: the 6th was tried later
  atMinute(10);
  expect(await runMileageBackground()).toBe(true);
  expect(await planned()).toEqual(['05', '06']);
  atMinute(15);
  backend.faults.reset();
  expect(await runMileageBackground()).toBe(false);
  expect(backend.faults.requests()).toEqual([]);

  await storage.set(RECORDER_OWNER_KEY, JSON.stringify({ user: owner.id, business: owner.id }));
  const at = '2025-01-06T08:00:00.000Z';
  const leg = { date: '2025-01-06', fromRef: 'start', toRef: 'a', metres: 4000, startedAt: at, endedAt: at };
  await storage.set(LEGS_KEY, JSON.stringify([{ ...leg, stops: 0 }]));
  expect(await runMileageBackground()).toBe(true);
  atMinute(20);
  expect(await runMileageBackground()).toBe(false);
});

test('a pass ends in time though a request hangs, which keeps the next pass out and then writes nothing', async () => {
  await work('05');
  const held = backend.faults.next(READ, 'stall');
  const start = performance.now();
  expect(await runMileageBackground({ deadline: Date.now() + 5500 })).toBe(false);
  expect(performance.now() - start).toBeLessThan(10_000);
  expect(await runMileageBackground()).toBe(false);
  expect(backend.faults.requests(READ)).toHaveLength(1);

  atMinute(0);
  held.release();
  await vi.waitFor(async () => expect(await runMileageBackground()).toBe(true));
  expect(log.tripWrites()).toBe(1);
});

test('an attempt made while the phone’s clock was ahead doesn’t hold up the next one', async () => {
  await work('05', '06');
  setClock('2025-01-09T13:00[Australia/Brisbane]');
  expect(await runMileageBackground()).toBe(true);
  atMinute(0);
  expect(await runMileageBackground()).toBe(true);
});

test('with less than four seconds nothing is tried, nor noted as tried', async () => {
  await work('05');
  expect(await runMileageBackground({ deadline: Date.now() + 3900 })).toBe(false);
  expect(await runMileageBackground()).toBe(true);
});

test.each([
  ['somebody else has signed in', () => log.signIn('stranger')],
  ['the owner has become a crew member', async () => setCachedRole('operator')],
])('a pass stops when %s', async (_case, change) => {
  await work('05');
  const held = backend.faults.next(READ, 'stall');
  const pass = runMileageBackground();
  await requestTo(READ);
  await change();
  held.release();
  expect(await pass).toBe(false);
  expect(log.tripWrites()).toBe(0);
});

test('a day that changes while it is planned is planned once more', async () => {
  await work('05');
  const held = backend.faults.next(WRITE, 'late-answer');
  const pass = runMileageBackground();
  await requestTo(WRITE);
  await markMileageDaysDirty(['2025-01-05']);
  held.release();
  expect(await pass).toBe(true);
  atMinute(0);
  expect(await runMileageBackground()).toBe(true);
  atMinute(5);
  expect(await runMileageBackground()).toBe(false);
});

test('when the system kills the app during a pass, it tries again five minutes later', async () => {
  await work('05');
  await whenAuthCachePersisted();
  backend.faults.next(READ, 'stall', { times: 1 });
  void runMileageBackground();
  await requestTo(READ);

  vi.resetModules();
  const app = await import('./backgroundMaintenance');
  expect(await app.runMileageBackground()).toBe(false);
  atMinute(0);
  expect(await app.runMileageBackground()).toBe(true);
  expect(await planned()).toEqual(['05']);
  backend.faults.reset();
});

test('a wake of the app hands over crossings and plans a day, once a minute', async () => {
  await work('05');
  const take = vi.fn(async () => true);
  handMileageFencesTo(take);
  const crossing = { ref: 'job', type: 'enter', at: new Date().toISOString() } as const;
  await queueMileageFence(owner.id, owner.id, crossing);
  await Promise.all([1, 2].map(() => runMileageMaintenance(Date.now() + 12_000)));
  expect(take.mock.calls).toEqual([[crossing]]);
  expect(await planned()).toEqual(['05']);
  await queueMileageFence(owner.id, owner.id, { ...crossing, type: 'exit' });
  await runMileageMaintenance(Date.now() + 12_000);
  expect(take).toHaveBeenCalledTimes(1);
});
