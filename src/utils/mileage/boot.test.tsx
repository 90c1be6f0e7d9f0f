import { playedDrive, settle } from '../../../tests/support/playedDrive';
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches } from '@/core/identity';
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
const { standAt, driveTo, wait } = playedDrive((metres) => kmNorth(metres / 1000));

registerAutoTimerTask();
mileageBoot();

const dialogs = { disclosure: async () => true, batteryPrompt: async () => false };

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now(), toFake: ['Date', 'setInterval', 'clearInterval'] });
  localStorage.clear();
  standAt(0);
});

const running = () => Object.keys(JSON.parse(localStorage.getItem('phone.updates') ?? '{}'));

test('a drive to a job becomes a trip though nobody opens the app, and signing out and in is no alarm', async () => {
  const client = aClient({ name: 'Fay', ...kmNorth(4) });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [aJob({ client_id: client.id, scheduled_date: '2025-01-07' })]);
  expect((await readMileageStatus()).kind).toBe('off');
  expect(await enableMileage(dialogs)).toEqual({ kind: 'on', autoTimer: 'turned_on' });
  expect((await readMileageStatus()).kind).toBe('on');
  await settle();

  await driveTo(4000);
  await wait(12);
  const toFay = { from_label: '5 Home Road', to_label: 'Fay', miles_recorded: 2.49 };
  // Road distances are only looked up in the open app.
  expect((await log.trips())[0]).toMatchObject({ ...toFay, miles_counted: null });

  clearAllAuthCaches();
  await vi.waitFor(() => expect(running()).toEqual([]));
  await log.signIn('owner');
  await mileageForeground();
  expect(running()).toEqual([RECORDER_KEEPER_TASK]);
  expect(await localNotifications.shownIds()).not.toContain('mileage-stopped');
  expect((await log.trips())[0]).toMatchObject({ ...toFay, miles_counted: 2.49 });
});
