import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people, type PersonName } from '../../tests/support/people';
import { aClient, aJob } from '../../tests/support/records';
import { cachedAcceptedWorkBreaks, readAcceptedWorkBreaks } from './acceptedBreaks';

const backend = freshBackend();
const RPC = { path: '/rest/v1/rpc/hours_accepted_breaks' };
const business = people.owner.id;
const client = aClient();
const jobs = [aJob({ client_id: client.id }), aJob({ client_id: client.id })];
const ids = jobs.map(({ id }) => id);

const accepted = (worker: PersonName, job_id: string, break_minutes: number) => ({
  business_id: business,
  request_id: '00000000-0000-4000-8000-00000000aaaa',
  target_kind: 'job_timer' as const,
  target_id: job_id,
  job_id,
  worker_id: people[worker].id,
  start_at: '2025-01-06T09:00:00Z',
  end_at: '2025-01-06T10:00:00Z',
  break_minutes,
  revision: 0,
});

async function signIn(who: PersonName) {
  await signInApp(backend, who);
  setCachedUserId(people[who].id);
  setCachedBusinessId(business);
}

beforeAll(async () => {
  await backend.insert('clients', [client]);
  await backend.insert('jobs', jobs);
  const { request_id: id, start_at, end_at, worker_id } = accepted('crew', ids[0]!, 0);
  const request = { id, business_id: business, worker_id, start_at, end_at, base: {}, reason: 'Late' };
  await backend.insert('hours_requests', [
    { ...request, target_kind: 'job_timer', scheduled_date: '2025-01-06' },
  ]);
  await backend.insert('hours_work_breaks', [
    accepted('crew', ids[0]!, 10),
    accepted('office', ids[0]!, 20),
    accepted('crew', ids[1]!, 30),
  ]);
});
beforeEach(async () => {
  backend.faults.reset();
  await storage.remove(...(await storage.keys()));
  await signIn('owner');
});

const minutes = async (reading: ReturnType<typeof cachedAcceptedWorkBreaks>) =>
  (await reading).map(({ break_minutes }) => break_minutes).sort((a, b) => a - b);

test('what was read is there without a connection, for the member who read it', async () => {
  expect(await minutes(readAcceptedWorkBreaks(ids))).toEqual([10, 20, 30]);
  await backend.regions.AU.db.query('delete from hours_work_breaks where break_minutes = 20');
  expect(await minutes(readAcceptedWorkBreaks([ids[0]!]))).toEqual([10]);
  expect(await minutes(cachedAcceptedWorkBreaks(ids))).toEqual([10, 30]);
  expect(await minutes(cachedAcceptedWorkBreaks([ids[1]!]))).toEqual([30]);

  await signIn('crew');
  expect(await cachedAcceptedWorkBreaks(ids)).toEqual([]);
});

test('a broken copy is replaced by the next read', async () => {
  await readAcceptedWorkBreaks(ids);
  const [key] = await storage.keys();
  await storage.set(key!, JSON.stringify([accepted('crew', ids[0]!, 61)]));
  await expect(cachedAcceptedWorkBreaks(ids)).rejects.toThrow('time_storage_invalid');
  await readAcceptedWorkBreaks([ids[1]!]);
  expect(await minutes(cachedAcceptedWorkBreaks(ids))).toEqual([30]);
});

test("another member's break is no answer", async () => {
  await signIn('crew');
  backend.faults.next(RPC, { status: 200, body: [accepted('office', ids[0]!, 20)] });
  await expect(readAcceptedWorkBreaks(ids)).rejects.toThrow('hours_response_invalid');
});

test('an older backend knows of no breaks, which costs no copy', async () => {
  await readAcceptedWorkBreaks(ids);
  backend.faults.next(RPC, { status: 404, body: { code: 'PGRST202', message: 'No such function' } });
  expect(await readAcceptedWorkBreaks(ids)).toEqual([]);
  expect(await cachedAcceptedWorkBreaks([ids[1]!])).toHaveLength(1);
});

test('another account that takes over meanwhile gets none of it', async () => {
  const reading = readAcceptedWorkBreaks(ids);
  setCachedUserId(people.crew.id);
  await expect(reading).rejects.toThrow('time_account_changed');
  expect((await storage.keys()).filter((key) => key.startsWith('HOURS'))).toEqual([]);
});
