import 'fake-indexeddb/auto';
import { setImmediate as tick } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';

const KEY = '@tavrel_remote_events_v2';
const LOG_EVENTS = { path: '/functions/v1/log-events' };

const backend = freshBackend();

let app: typeof import('./remoteEvents');
let identity: typeof import('../identity');

/** Restarts the app as after a kill: only what it stored is left. */
async function restart() {
  vi.clearAllTimers();
  vi.resetModules();
  await (await import('../backend/client')).initRegionalClient();
  identity = await import('../identity');
  await identity.hydrateAuthCache();
  app = await import('./remoteEvents');
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  await storage.remove(...(await storage.keys()));
  await restart();
  await backend.regions.AU.db.query('truncate app_events');
});

afterEach(async () => {
  backend.faults.reset();
  await until(async () => {
    await app.flushRemoteEvents();
    return (await storedNames()).length === 0;
  });
});

/** Waits for real work, while the phone's clock stands still. */
async function until(isSo: () => unknown) {
  const patience = performance.now() + 30_000;
  while (!(await isSo())) {
    if (performance.now() > patience) throw new Error(`Never came true: ${String(isSo)}`);
    await tick();
  }
}

const sends = () => backend.faults.requests({ method: 'POST', ...LOG_EVENTS }).length;
const storedNames = async () => JSON.parse((await storage.get(KEY)) ?? '{"events":[]}').events.map(nameOf);
const nameOf = (event: { event_name: string }) => event.event_name;

const push = (event_name: string, payload: Record<string, unknown> | null = null) =>
  app.pushRemote({ install_id: 'i', session_id: 's', event_type: 'action', event_name, payload });

async function received(region: 'AU' | 'US' = 'AU') {
  const { rows } = await backend.regions[region].db.query('select body from app_events order by ctid');
  return rows.map((row) => row.body);
}

test('each event arrives once and in order, whatever happens to the sends and the app', async () => {
  await signInApp(backend, 'crew');
  await restart();
  identity.setCachedUserId(people.crew.id);
  await identity.whenAuthCachePersisted();
  const names = Array.from({ length: 60 }, (_, number) => `tap_${number}`);

  backend.faults.next(LOG_EVENTS, { status: 503 });
  for (const name of names.slice(0, 40)) push(name);
  await until(() => sends() === 1);
  await until(async () => (await storedNames()).length === 40);

  await restart();
  push(names[40]!);
  backend.faults.next(LOG_EVENTS, 'lost-answer', { nth: 2 });
  await app.flushRemoteEvents();
  for (const name of names.slice(41)) push(name);
  await until(async () => (await storedNames()).at(-1) === names.at(-1));

  await restart();
  await app.flushRemoteEvents();
  const events = await received();
  expect(events.map(nameOf)).toEqual(names);
  expect(new Set(events.map((event) => event.user_id))).toEqual(new Set([people.crew.id]));
  expect(events[0]).toMatchObject({ platform: 'android', app_version: '1.0.0', payload: null });
  expect(events[0]).not.toHaveProperty('actor_id');
  await until(async () => (await storedNames()).length === 0);
});

/** How many seconds pass until the phone sends again. */
async function pause() {
  const count = sends();
  for (let seconds = 0; ; seconds++) {
    for (let turn = 0; turn < 20; turn++) await tick();
    if (sends() > count) return seconds;
    await vi.advanceTimersByTimeAsync(1000);
  }
}

test('an ordinary event waits 30 s, 25 of them or a failure go at once', async () => {
  push('tap');
  expect(await pause()).toBe(30);
  await until(async () => (await received()).length === 1);

  for (let number = 1; number < 25; number++) push(`tap_${number}`);
  await until(async () => (await storedNames()).length === 24);
  expect(sends()).toBe(1);
  push('tap_25');
  await until(() => sends() === 2);
  await until(async () => (await storedNames()).length === 0);

  push('signup_failed');
  await until(() => sends() === 3);
});

test('while sends fail, the pauses grow, and further events do not cut them short', async () => {
  const outage = backend.faults.next(LOG_EVENTS, { status: 200, body: { success: false } }, { times: 7 });
  for (let number = 1; number <= 25; number++) push(`tap_${number}`);
  await until(() => sends() === 1);

  const pauses = [];
  for (let attempt = 1; attempt <= 6; attempt++) {
    push('one_more_tap');
    push('one_more_failure');
    pauses.push(await pause());
  }
  expect(pauses).toEqual([1, 5, 15, 60, 300, 300]);

  outage.release();
  await pause();
  await until(async () => (await received()).length === 25);
  expect(await pause()).toBe(1);
  await until(async () => (await storedNames()).length === 0);
  backend.faults.next(LOG_EVENTS, 'cut');
  push('sync_failed');
  await until(() => sends() === 10);
  expect(await pause()).toBe(1);
});

test('a full buffer drops ordinary events first, and tells how many', async () => {
  backend.faults.next(LOG_EVENTS, { status: 503 });
  for (const name of ['fail_1', 'fail_2', 'fail_3']) push(name);
  for (let number = 1; number <= 499; number++) push(`tap_${number}`);
  await until(async () => (await storedNames()).length === 500);
  await until(() => backend.faults.requests(LOG_EVENTS)[0]?.status);

  await restart();
  await app.flushRemoteEvents();
  const events = await received();
  expect(events.slice(0, 5).map(nameOf)).toEqual([
    'client_telemetry_capture_overflow',
    'fail_1',
    'fail_2',
    'fail_3',
    'tap_3',
  ]);
  expect(events[0].payload).toEqual({ message: '2 events lost or persistence operations failed' });
  expect(events).toHaveLength(501);
});

test('each event goes to its region, in the name of its user alone', async () => {
  await signInApp(backend, 'crew');
  await restart();
  identity.setCachedUserId(people.crew.id);
  push('password_reset', { region: 'US_AU_UK' });
  push('GET jobs', { region: 'AU', request_actor_id: people.owner.id });
  push('tap');
  push('sign_up', { region: 'US' });
  push('GET clients', { region: 'AU', request_actor_id: people.owner.id });
  await app.flushRemoteEvents();

  const told = (await received()).map((event) => [event.event_name, event.user_id]);
  expect(told).toEqual([
    ['client_telemetry_capture_overflow', null],
    ['GET jobs', null],
    ['GET clients', null],
    ['tap', people.crew.id],
  ]);
  expect((await received('US')).map(nameOf)).toEqual(['sign_up']);
});

test('a damaged buffer does not stop what comes after it', async () => {
  await storage.set(KEY, '{"events":[{"id":');
  await restart();
  push('tap');
  await app.flushRemoteEvents();
  expect((await received()).map(nameOf)).toEqual(['client_telemetry_capture_overflow', 'tap']);
});
