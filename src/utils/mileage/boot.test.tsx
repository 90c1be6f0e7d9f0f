import { moveTo } from '../../../tests/support/browserPlace';
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches } from '@/core/identity';
import { exclusively } from '@/platform/lock';
import { localNotifications } from '@/platform/notifications';
import { registerAutoTimerTask } from '@/timer/fences/task';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { kmNorth } from '../../../tests/support/runs.ts';
import { mileageBoot } from './boot';
import { enableMileage } from './enableMileage';
import { mileageForeground } from './mileageForeground';
import { RECORDER_KEEPER_TASK } from './recorder/nativeTasks';
import { readMileageStatus } from './status';

const backend = freshBackend();
const log = mileageLog(backend);
const STEP_MS = 5000;
const KM_PER_STEP = 0.07;

registerAutoTimerTask();
mileageBoot();

const dialogs = { disclosure: async () => true, batteryPrompt: async () => false };
let km: number;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date', 'setInterval', 'clearInterval'] });
  localStorage.clear();
  km = 0;
  move();
});

function move() {
  const { lat, lng } = kmNorth(km);
  moveTo(lat, lng);
}

/** What the phone has reported is handled by then. */
const settle = () => exclusively('phone.events', async () => {});

async function step() {
  move();
  await settle();
  vi.advanceTimersByTime(STEP_MS);
  await settle();
}

async function driveTo(target: number) {
  while (km < target) {
    km = Math.min(km + KM_PER_STEP, target);
    await step();
  }
}

async function wait(minutes: number) {
  for (let ms = 0; ms < minutes * 60_000; ms += STEP_MS) await step();
}

const running = () => Object.keys(JSON.parse(localStorage.getItem('phone.updates') ?? '{}'));

test('a drive to a job becomes a trip though nobody opens the app, and signing out and in is no alarm', async () => {
  const client = aClient({ name: 'Fay', ...kmNorth(4) });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [aJob({ client_id: client.id, scheduled_date: '2025-01-07' })]);
  expect((await readMileageStatus()).kind).toBe('off');
  expect(await enableMileage(dialogs)).toEqual({ kind: 'on', autoTimer: 'turned_on' });
  expect((await readMileageStatus()).kind).toBe('on');
  await settle();

  await driveTo(4);
  await wait(12);
  const toFay = { from_label: '5 Home Road', to_label: 'Fay', miles_recorded: 2.26 };
  // The road's length takes a request that there is no time for in the background.
  expect((await log.trips())[0]).toMatchObject({ ...toFay, miles_counted: null });

  clearAllAuthCaches();
  await vi.waitFor(() => expect(running()).toEqual([]), { timeout: 20_000 });
  await log.signIn('owner');
  await mileageForeground();
  expect(running()).toEqual([RECORDER_KEEPER_TASK]);
  expect(await localNotifications.shownIds()).not.toContain('mileage-stopped');
  expect((await log.trips())[0]).toMatchObject({ ...toFay, miles_counted: 2.49 });
});
