import 'fake-indexeddb/auto';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { files } from '@/platform/files';
import { storage } from '@/platform/storage';

const FOLDER = 'documents/logs';
const MIB = 'x'.repeat(1024 * 1024);

let log: typeof import('./debugLogStore').DebugLogStore;
let logger: typeof import('./logger').logger;
let StatusTracker: typeof import('./status').StatusTracker;

async function restart() {
  vi.resetModules();
  log = (await import('./debugLogStore')).DebugLogStore;
  logger = (await import('./logger')).logger;
  StatusTracker = (await import('./status')).StatusTracker;
}

async function records(days?: number) {
  await log.flush();
  vi.advanceTimersByTime(1); // the next file gets a later name
  const lines = (await log.getAll(days)).trimEnd().split('\n');
  return lines.map((line) => JSON.parse(line));
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  for (const name of await files.list(FOLDER)) await files.remove(`${FOLDER}/${name}`);
  await storage.remove('tavrel_install_id');
  await restart();
});
afterEach(() => void vi.useRealTimers());

test('the debug log tells what happened, where and on which installation', async () => {
  logger.logEvent('app_launch');
  await logger.init();
  logger.setRoute('Home');
  StatusTracker.setStatus('network', 'offline', { cause: { category: 'network' }, extra: { type: 'none' } });
  StatusTracker.setStatus('network', 'offline');
  logger.logError('boom', 'at line 1');
  logger.view('add_client');
  vi.advanceTimersByTime(1500);
  logger.view('add_client', { phone: '0412' });
  logger.viewEnd('rain_mode');

  const all = await records();
  const installId = await storage.get('tavrel_install_id');
  const sessionId = logger.getSessionId();
  const home = { installId, sessionId, route: 'Home' };
  expect(all).toMatchObject([
    { type: 'event', name: 'app_launch', installId: 'unknown', sessionId },
    {
      type: 'status_updated',
      status: { key: 'network', from: 'unknown', to: 'offline' },
      cause: { category: 'network' },
      extra: { type: 'none' },
      ...home,
    },
    { type: 'status_updated', status: { key: 'network', from: 'offline', to: 'offline' } },
    { type: 'error', error: 'boom', stack: 'at line 1', ...home },
    { name: 'screen_view', payload: { name: 'add_client', phase: 'enter' } },
    { name: 'screen_view', payload: { name: 'add_client', phase: 'exit', dwell_ms: 1500 } },
    { name: 'screen_view', payload: { name: 'add_client', phase: 'enter', phone: '[PII]' } },
  ]);
  expect(all).toHaveLength(7);
  expect(Date.parse(all[0].ts)).toBe(all[0].tms);

  await restart();
  await logger.init();
  logger.logEvent('app_launch');
  expect((await records()).at(-1)).toMatchObject({ installId, sessionId: logger.getSessionId() });
  expect(logger.getSessionId()).not.toBe(sessionId);
});

test('records of 2 s share a file', async () => {
  logger.logEvent('tap_1');
  vi.advanceTimersByTime(1999);
  logger.logEvent('tap_2');
  vi.advanceTimersByTime(1);
  await records();
  logger.logEvent('tap_3');
  expect((await records()).map((record) => record.name)).toEqual(['tap_1', 'tap_2', 'tap_3']);
  const names = await files.list(FOLDER);
  expect(names).toHaveLength(2);
  expect(names[0]).toMatch(/^log_\d{13}_\d{1,3}\.jsonl$/);
});

test('above 5 MiB the oldest files go until 4 MiB are left, once there are ten', async () => {
  const old = Array.from({ length: 8 }, (_, number) => `log_${1000 + number}_0.jsonl`);
  for (const name of old) await files.write(`${FOLDER}/${name}`, MIB);
  const left = async () => (await files.list(FOLDER)).filter((name) => old.includes(name));

  logger.logEvent('ninth');
  await log.flush();
  await sleep(50);
  expect(await left()).toEqual(old);
  logger.logEvent('tenth');
  await log.flush();
  await vi.waitFor(async () => expect(await left()).toEqual(old.slice(5)));
});

test('a report takes the files of its days, and those that tell no time', async () => {
  const line = (name: string) => `{"name":"${name}"}\n`;
  const daysAgo = (days: number) => Date.now() - days * 86_400_000;
  await files.write(`${FOLDER}/log_${daysAgo(7) - 1}_5.jsonl`, line('too old'));
  await files.write(`${FOLDER}/log_${daysAgo(7) + 1}_5.jsonl`, line('seven days'));
  await files.write(`${FOLDER}/other.jsonl`, line('other'));
  expect(await records(7)).toEqual([{ name: 'seven days' }, { name: 'other' }]);
  expect(await records()).toHaveLength(3);
});
