import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { setClock } from '../../../tests/support/clock.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { aClient, aJob } from '../../../tests/support/records.ts';
import { kmNorth } from '../../../tests/support/runs.ts';
import { catchUpMileageLog, runMileageForeground, startMileageRecorder } from './mileageForeground';

const backend = freshBackend();
const log = mileageLog(backend);
const READ = { method: 'GET', path: '/rest/v1/jobs' };

const at = (time: string) => setClock(`2025-01-07T${time}[Australia/Brisbane]`);
const days = async () => [...new Set((await log.trips()).map(({ trip_date }) => trip_date))];

beforeEach(async () => {
  const client = aClient(kmNorth(4));
  await backend.insert('clients', [client]);
  const onDay = (scheduled_date: string) =>
    aJob({ client_id: client.id, status: 'completed', scheduled_date });
  await backend.insert('jobs', ['2024-12-24', '2024-12-25', '2025-01-06'].map(onDay));
});

test('the last 14 days are planned anew each hour, and a minute after a failure', async () => {
  backend.faults.next({ method: 'POST', path: '/rest/v1/mileage_trips' }, 'cut');
  expect(await runMileageForeground()).toBe(false);
  at('12:00:59');
  expect(await runMileageForeground()).toBe(false);
  at('12:01:00');
  expect(await Promise.all([runMileageForeground(), runMileageForeground()])).toEqual([true, true]);
  expect(await days()).toEqual(['2024-12-25', '2025-01-06']);
  expect(backend.faults.requests(READ)).toHaveLength(2);

  at('13:00:59');
  expect(await runMileageForeground()).toBe(false);
  at('13:01:00');
  expect(await runMileageForeground()).toBe(true);
  at('09:00:00'); // the phone's clock was wrong
  expect(await runMileageForeground()).toBe(true);
});

test('while the screens of a start load, the log asks for nothing', async () => {
  await startMileageRecorder();
  expect(backend.faults.requests()).toEqual([]);
  await catchUpMileageLog();
  expect(await days()).toEqual(['2024-12-25', '2025-01-06']);
});

test('crew plan nothing, office staff do', async () => {
  await log.signIn('crew');
  expect(await runMileageForeground()).toBe(false);
  await log.signIn('office');
  expect(await runMileageForeground()).toBe(true);
});

test('who signs in during a pass gets one of their own, and the first writes nothing more', async () => {
  const held = backend.faults.next(READ, 'stall');
  const first = runMileageForeground();
  await vi.waitFor(() => expect(backend.faults.requests(READ)).not.toEqual([]));
  await log.signIn('office');
  at('12:01');
  const second = runMileageForeground();
  held.release();
  expect(await first).toBe(false);
  expect(log.tripWrites()).toBe(0);
  expect(await second).toBe(true);
});
