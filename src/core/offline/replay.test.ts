import { expect, onTestFinished, test, vi } from 'vitest';
import { getClient } from '@/core/backend/state';
import { generateLocalUuid } from '@/core/net';
import { sendWaitingChanges } from '@/root/authEvents';
import { freshBackend } from '../../../tests/support/backend';
import { setOnline } from '../../../tests/support/network';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aClient } from '../../../tests/support/records';
import { getCachedJobs } from './caches';
import { getQueue, withOfflineDataLock, type QueuedAction, saveQueue } from './queue';
import { syncOfflineActions } from './replay';
import { registerReplaySteps, replaySteps } from './steps';
import {
  clockInOffline,
  clockOutOffline,
  createClientOffline,
  createJobOffline,
  updateClientOffline,
  updateJobOffline,
} from './writers';

const backend = freshBackend();
const phone = freshPhone(backend);

const WRITES = { method: 'PATCH' };
const sentChanges = () => backend.faults.requests(WRITES).length;

async function savedClient() {
  const client = aClient();
  await backend.insert('clients', [client]);
  return client.id;
}
async function phoneOfClient(id: string) {
  const { rows } = await backend.regions.AU.db.query('select phone from clients where id = $1', [id]);
  return rows[0].phone;
}

test('an edit whose answer was lost and the next one both stand', async () => {
  const job = await phone.job();
  await updateJobOffline(job.id, { notes: 'gate code 12' });
  backend.faults.next(WRITES, 'lost-answer');
  expect(await syncOfflineActions()).toBe(0);
  await updateJobOffline(job.id, { notes: 'gate code 13', price: 70 }, job.updated_at);
  expect(await syncOfflineActions()).toBe(2);
  expect(await phone.read(job.id)).toMatchObject({ notes: 'gate code 13', price: 70 });
  expect(phone.toasts).toEqual([]);

  // A screen may still hold the job as it was before all this.
  await updateJobOffline(job.id, { notes: 'gate code 14' }, job.updated_at);
  expect(await syncOfflineActions()).toBe(1);
  expect(await getQueue()).toEqual([]);
});

test('an edit made while the one before is on its way is sent too', async () => {
  const job = await phone.job();
  await updateJobOffline(job.id, { notes: 'gate code 12' });
  const answer = backend.faults.next(WRITES, 'late-answer');
  const sync = syncOfflineActions();
  await vi.waitFor(() => expect(sentChanges()).toBe(1));
  await updateJobOffline(job.id, { notes: 'gate code 13' });
  answer.release();
  expect(await sync).toBe(1);
  expect(await getCachedJobs()).toMatchObject([{ notes: 'gate code 13' }]);
  expect(await syncOfflineActions()).toBe(1);
  expect(await phone.read(job.id)).toMatchObject({ notes: 'gate code 13' });
});

test('what a killed app had sent still counts as sent after a run that did not get that far', async () => {
  const [client, job] = [await savedClient(), await phone.job()];
  await updateClientOffline(client, { phone: '0400' });
  await updateJobOffline(job.id, { notes: 'gate code 12' });
  await withOfflineDataLock(async () => {
    const sentAt = '2030-03-01T08:00:00.000Z';
    await saveQueue((await getQueue()).map((action) => ({ ...action, sentAt })));
  });
  await phone.elsewhere(job.id, { notes: 'gate code 12' });

  backend.faults.next(WRITES, 'cut');
  await syncOfflineActions();
  await updateJobOffline(job.id, { notes: 'gate code 13' });
  expect(await syncOfflineActions()).toBe(3);
  expect(await phone.read(job.id)).toMatchObject({ notes: 'gate code 13' });
});

test('a job that was changed elsewhere keeps that change, and its member is told once', async () => {
  const job = await phone.job();
  await updateJobOffline(job.id, { notes: 'from the phone' });
  await phone.elsewhere(job.id, { notes: 'from the office' });
  expect(await syncOfflineActions()).toBe(0);
  expect(await syncOfflineActions()).toBe(0);
  expect(phone.toasts).toEqual([expect.stringMatching(/^1 change made offline couldn't be applied because/)]);
  const [shown] = await getCachedJobs();
  expect(shown).toEqual(await phone.read(job.id));
  expect(shown).toMatchObject({ notes: 'from the office' });
});

test('each run sends the changes of its own member, for their business', async () => {
  const [price, notes] = [await phone.job(), await phone.job()];
  await updateJobOffline(price.id, { price: 70 }, price.updated_at);
  await updateJobOffline(notes.id, { notes: 'by Olive' }, notes.updated_at);
  await phone.signIn('office');
  await updateJobOffline(notes.id, { notes: 'by Omar' }, notes.updated_at);
  expect(await getQueue()).toHaveLength(3);

  expect(await syncOfflineActions()).toBe(1);
  expect(await phone.read(notes.id)).toMatchObject({ notes: 'by Omar' });
  expect(await phone.read(price.id)).toMatchObject({ price: 60 });

  await withOfflineDataLock(async () => {
    const [first, ...others] = (await getQueue()) as [QueuedAction, ...QueuedAction[]];
    await saveQueue([{ ...first, actionId: 'held', businessId: people.stranger.id }, first, ...others]);
  });
  await phone.signIn('owner');
  expect(await syncOfflineActions()).toBe(1);
  expect(await phone.read(price.id)).toMatchObject({ price: 70 });
  expect(await phone.read(notes.id)).toMatchObject({ notes: 'by Omar' });
  expect(phone.toasts).toHaveLength(1);
  expect(await getQueue()).toMatchObject([{ actionId: 'held' }]);
});

test('what was sent before the session could not be read is not sent again', async () => {
  const ids = [await savedClient(), await savedClient(), await savedClient()];
  for (const id of ids) await updateClientOffline(id, { phone: 'from the phone' });
  const { auth } = getClient();
  const getSession = auth.getSession.bind(auth);
  const reading = vi
    .spyOn(auth, 'getSession')
    .mockImplementation(() =>
      sentChanges() < 2 ? getSession() : Promise.reject(new Error('Request timed out')),
    );
  await syncOfflineActions();
  reading.mockRestore();
  await backend.regions.AU.db.query(`update clients set phone = 'from the office' where id = $1`, [ids[0]]);

  expect(await syncOfflineActions()).toBe(1);
  expect(await Promise.all(ids.map(phoneOfClient))).toEqual([
    'from the office',
    'from the phone',
    'from the phone',
  ]);
});

test('a service that is down for long costs no change', async () => {
  const id = await savedClient();
  await updateClientOffline(id, { phone: '0400' });
  for (const status of [503, 429, 500, 502]) {
    backend.faults.next(WRITES, { status });
    expect(await syncOfflineActions()).toBe(0);
  }
  expect(await syncOfflineActions()).toBe(1);
  expect(await phoneOfClient(id)).toBe('0400');
});

test('what is too much for one day arrives on another', async () => {
  const { db } = backend.regions.AU;
  const job = await phone.job();
  await db.query(`insert into rate_hits (kind, subject, times) values ('kilobytes', $1, 50000)`, [
    people.owner.id,
  ]);
  await updateJobOffline(job.id, { extra_items: [{ description: 'Edges'.repeat(15_000) }] });
  for (let run = 1; run <= 4; run++) expect(await syncOfflineActions()).toBe(0);
  await db.query('truncate rate_hits');
  expect(await syncOfflineActions()).toBe(1);
});

test.each<[string, { status: number; body: unknown }]>([
  ['the page of a firewall', { status: 403, body: '<html>Attention required!</html>' }],
  [
    'a key that was replaced',
    { status: 401, body: { message: 'Invalid API key', hint: 'Double check it.' } },
  ],
  ['a spending limit', { status: 402, body: { message: 'Service for this project is restricted' } }],
  [
    'a database whose disk is full',
    { status: 405, body: { code: '25006', message: 'cannot execute UPDATE in a read-only transaction' } },
  ],
])('finished work and hours outlast %s', async (_case, answer) => {
  await backend.regions.AU.db.query('delete from time_entries');
  await phone.signIn('crew');
  const job = await phone.job({ assigned_to: people.crew.id });
  const [id, day] = [generateLocalUuid(), job.scheduled_date!];
  const [clock_in, clock_out] = [`${day}T07:00:00+00:00`, `${day}T15:00:00+00:00`];
  const shift = { user_id: people.crew.id, business_id: people.owner.id, scheduled_date: day, clock_in };
  await clockInOffline({ id, ...shift });
  await updateJobOffline(job.id, { status: 'completed', completed_at: clock_out }, job.updated_at);
  await clockOutOffline(id, clock_out, day);

  const trouble = backend.faults.next({ path: /^\/rest\/v1\// }, answer, { times: Infinity });
  for (let run = 1; run <= 4; run += 1) expect(await syncOfflineActions()).toBe(0);
  trouble.release();
  expect(await syncOfflineActions()).toBe(3);
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed' });
  const { rows } = await backend.regions.AU.db.query('select clock_out from time_entries');
  expect(rows).toEqual([{ clock_out: new Date(clock_out) }]);
  expect(phone.toasts).toEqual([]);
});

test('a change whose words a firewall dislikes waits, and after a while holds up neither other jobs nor a Done', async () => {
  const [disliked, other] = [await phone.job(), await phone.job()];
  await updateJobOffline(disliked.id, { notes: 'drop table' }, disliked.updated_at);
  const page = { status: 403, body: '<html>Attention required!</html>' };
  const firewall = backend.faults.next({ ...WRITES, body: 'drop table' }, page, { times: Infinity });
  expect(await syncOfflineActions()).toBe(0);
  await updateJobOffline(disliked.id, { price: 70 }, disliked.updated_at);
  await updateJobOffline(disliked.id, { status: 'completed' }, disliked.updated_at);
  await updateJobOffline(other.id, { price: 80 }, other.updated_at);
  expect(await syncOfflineActions()).toBe(0);

  vi.setSystemTime(Date.now() + 11 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  expect(await syncOfflineActions()).toBe(2);
  expect(await phone.read(other.id)).toMatchObject({ price: 80 });
  expect(await phone.read(disliked.id)).toMatchObject({ status: 'completed', price: 70 });
  firewall.release();
  expect(await syncOfflineActions()).toBe(1);
  expect(await phone.read(disliked.id)).toMatchObject({ notes: 'drop table', price: 70 });
  expect(phone.toasts).toEqual([]);
});

test('a Done counts at once, though a firewall dislikes the note that came with it', async () => {
  const job = await phone.job();
  await updateJobOffline(job.id, { notes: 'drop table' }, job.updated_at);
  await updateJobOffline(job.id, { status: 'completed' }, job.updated_at);
  const page = { status: 403, body: '<html>Attention required!</html>' };
  const firewall = backend.faults.next({ ...WRITES, body: 'drop table' }, page, { times: Infinity });
  await syncOfflineActions();
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed', notes: null });
  firewall.release();
  expect(await syncOfflineActions()).toBe(1);
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed', notes: 'drop table' });
  expect(phone.toasts).toEqual([]);
});

test('a Done never passes the start of its job', async () => {
  const job = await phone.job();
  const started_at = '2025-01-06T08:00:00+00:00';
  const guard = { startedAt: null, running: false };
  await updateJobOffline(job.id, { started_at }, job.updated_at, undefined, undefined, guard);
  await updateJobOffline(job.id, { status: 'completed' }, job.updated_at);
  const page = { status: 403, body: '<html>Attention required!</html>' };
  backend.faults.next(WRITES, page, { times: 2 });
  await syncOfflineActions();
  vi.setSystemTime(Date.now() + 11 * 60_000);
  onTestFinished(() => void vi.useRealTimers());
  expect(await syncOfflineActions()).toBe(0);
  expect(await syncOfflineActions()).toBe(2);
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed', started_at });
});

test('a change that the database refuses is set aside at the third time, and those behind it go on', async () => {
  const [refused, next] = [await savedClient(), await savedClient()];
  await updateClientOffline(refused, { phone: '0400' });
  await updateClientOffline(next, { phone: '0500' });
  const broken = { status: 500, body: { code: 'XX000', message: 'cache lookup failed' } };
  backend.faults.next(WRITES, broken, { times: 3 });
  const applied = [await syncOfflineActions(), await syncOfflineActions(), await syncOfflineActions()];
  expect(applied).toEqual([0, 0, 1]);
  expect(await phoneOfClient(next)).toBe('0500');
  expect(await getQueue()).toMatchObject([{ entityId: refused, status: 'error', attempts: 3 }]);

  // The change is sent again when the app is opened.
  await sendWaitingChanges();
  expect(await phoneOfClient(refused)).toBe('0400');
});

test.each([0, 3])('a Done counts though an edit before it is refused, after %i tries too', async (tries) => {
  const job = await phone.job();
  await updateJobOffline(job.id, { price: 1e12 }, job.updated_at);
  for (let run = 1; run <= tries; run += 1) await syncOfflineActions();
  setOnline(false);
  await sendWaitingChanges(); // The app is opened without a signal.
  await updateJobOffline(job.id, { status: 'completed' }, job.updated_at);
  setOnline(true);
  for (let run = 1; run <= 3; run += 1) await syncOfflineActions();
  expect(await phone.read(job.id)).toMatchObject({ status: 'completed', price: 60 });
  expect(await getQueue()).toMatchObject([{ status: 'error', payload: { price: 1e12 } }]);
});

test('a job of a refused new client waits until the client is mended', async () => {
  const client = await createClientOffline({ name: 'Ada', usual_payment_method: 'shells' as never });
  const job = await createJobOffline({ client_id: client.id, service_type: 'Mowing', price: 60 });
  for (let run = 1; run <= 4; run += 1) expect(await syncOfflineActions()).toBe(0);
  await updateClientOffline(client.id, { usual_payment_method: 'cash' });
  expect(await syncOfflineActions()).toBe(2);
  expect(await phone.read(job.id)).toMatchObject({ client_id: client.id });
});

test('a series that the database refuses to continue does not hold up what is behind it', async () => {
  const [{ client_id }, other] = [await phone.job(), await savedClient()];
  const job = await createJobOffline({
    client_id,
    price: 60,
    frequency: 'Weekly',
    scheduled_date: '2030-03-01',
  });
  await updateClientOffline(other, { phone: '0400' });
  const refusal = { status: 400, body: { code: 'P0001', message: 'Access denied' } };
  backend.faults.next({ path: /ensure_job_recurrence_horizon/ }, refusal, { times: Infinity });
  for (let run = 1; run <= 3; run += 1) await syncOfflineActions();
  expect(await phoneOfClient(other)).toBe('0400');
  expect(await phone.read(job.id)).toMatchObject({ frequency: 'Weekly' });
});

test('a step on the phone that fails is tried until it is done', async () => {
  const job = await phone.job();
  const deleteNote = vi.fn().mockRejectedValue(new Error('The store is full'));
  registerReplaySteps({ ...replaySteps(), deleteNote });
  const booked = await createJobOffline({ client_id: job.client_id, price: 60 }, 'the note');
  for (let run = 1; run <= 4; run += 1) expect(await syncOfflineActions()).toBe(0);
  deleteNote.mockResolvedValue([]);
  expect(await syncOfflineActions()).toBe(1);
  expect(deleteNote).toHaveBeenLastCalledWith('the note');
  expect(await phone.read(booked.id)).toMatchObject({ status: 'pending' });
});

test.each([
  ['2026-05-31T23:59:59.999Z', '0400'],
  ['2026-06-01T00:00:00.000Z', null],
])('a change of an unknown member from %s', async (createdAt, expected) => {
  const id = await savedClient();
  const action = {
    actionId: 'old',
    entityType: 'CLIENT',
    entityId: id,
    op: 'UPDATE',
    payload: { phone: '0400' },
  };
  await withOfflineDataLock(() =>
    saveQueue([{ ...action, createdAt, status: 'queued', attempts: 0 } as QueuedAction]),
  );
  await syncOfflineActions();
  expect(await phoneOfClient(id)).toBe(expected);
  if (!expected)
    expect(await getQueue()).toMatchObject([{ status: 'error', lastError: 'identity_unverified' }]);
});

test('two tabs send a change once', async () => {
  const id = await savedClient();
  await updateClientOffline(id, { phone: '0400' });
  vi.resetModules();
  const otherTab = {
    ...(await import('@/root/replaySteps')),
    ...(await import('@/core/backend/client')),
    ...(await import('@/core/identity')),
    ...(await import('./replay')),
  };
  otherTab.connectReplay();
  await otherTab.initRegionalClient();
  otherTab.setCachedUserId(people.owner.id);
  otherTab.setCachedBusinessId(people.owner.id);

  const applied = await Promise.all([
    syncOfflineActions(),
    syncOfflineActions(),
    otherTab.syncOfflineActions(),
    otherTab.syncOfflineActions(),
  ]);
  expect(applied.filter((count) => count)).toEqual([1]);
  expect(sentChanges()).toBe(1);
});
