import { drivingPhone } from '../../../../tests/support/drivingPhone';
import { expect, test, vi } from 'vitest';
import { locationUpdates } from '@/platform/locationUpdates';
import { storage } from '@/platform/storage';
import { readStops } from '../phoneStops';
import { LEGS_KEY, RECORDER_ARM_KEY, STOPS_KEY } from '../recorderKeys';
import { readRecordedLegs } from './control';
import { takeRecorderDiags } from './diagnostics';
import { onMileageFence, onRecorderLocations, onRecorderResume } from './handlers';
import { RECORDER_KEEPER_TASK } from './nativeTasks';
import { readOpenTrip } from './store';

const phone = drivingPhone();

const legs = async () =>
  (await readRecordedLegs()).map(
    ({ fromRef, toRef, metres, stops }) => `${fromRef} - ${toRef}: ${metres} m, ${stops} stops`,
  );

const cross = (ref: string, type: 'enter' | 'exit', isLate?: boolean) =>
  onMileageFence({ kind: 'job', ref, type, at: new Date().toISOString(), isLate });

const diags = async () =>
  (await takeRecorderDiags()).map(({ via, outcome, detail }) => [via, outcome, detail].join(' ').trim());

test('records a run from the start point to the jobs and back, from fence to fence', async () => {
  await phone.book({ a: 2000, b: 4000 });
  expect(phone.running()).toBe('ready, start-fence');
  await phone.driveTo(2000);
  expect(phone.running()).toBe('ready, recorder, start-fence');
  await phone.wait(10);
  expect(phone.running()).toBe('ready, start-fence');

  await phone.driveTo(3000);
  await phone.wait(12);
  expect(phone.running()).toBe('ready, start-fence, resume-fence');
  await phone.driveTo(4000);
  await phone.wait(10);
  await phone.driveTo(0);
  await phone.wait(10);

  expect(phone.running()).toBe('ready, start-fence');
  expect(await legs()).toEqual([
    'start - a: 1610 m, 0 stops',
    'a - b: 1630 m, 1 stops',
    'b - end: 3640 m, 0 stops',
  ]);
  expect(await readStops()).toMatchObject([{ date: '2025-04-10', lat: expect.closeTo(0.027, 3) }]);
});

/** Stands at a job after a drive with a stop. */
async function arriveAtJob() {
  await phone.book({ a: 2000 });
  await phone.driveTo(1000);
  await phone.wait(12);
  await phone.driveTo(2000);
  await phone.wait(2);
  vi.setSystemTime(Date.now() + 60_000);
}

test('an app that is killed between two writes loses nothing and stores nothing twice', async () => {
  await arriveAtJob();
  const before = new Map<string, string>();
  for (const key of await storage.keys()) before.set(key, (await storage.get(key))!);
  const outcome = async () => [
    await storage.get(LEGS_KEY),
    await storage.get(STOPS_KEY),
    await readOpenTrip(),
  ];

  expect(await cross('a', 'exit')).toBe(true);
  const expected = await outcome();
  expect(await legs()).toEqual(['start - a: 1630 m, 1 stops']);

  const { set, remove } = storage;
  let killedAt = 0;
  for (let wasKilled = true; wasKilled; killedAt += 1) {
    await storage.remove(...(await storage.keys()));
    for (const [key, text] of before) await storage.set(key, text);
    wasKilled = false;
    let writes = 0;
    const until =
      <Write extends typeof set | typeof remove>(write: Write) =>
      async (...args: Parameters<Write>) => {
        wasKilled ||= writes++ === killedAt;
        if (wasKilled) throw new Error('killed');
        await (write as (...texts: string[]) => Promise<void>)(...args);
      };
    vi.spyOn(storage, 'set').mockImplementation(until(set));
    vi.spyOn(storage, 'remove').mockImplementation(until(remove));
    await cross('a', 'exit');
    vi.restoreAllMocks();
    expect(await cross('a', 'exit')).toBe(true);
    expect(await outcome()).toEqual(expected);
  }
  expect(killedAt).toBeGreaterThan(4);
});

test('reports that come at the same time are taken one after another', async () => {
  await arriveAtJob();
  const now = Date.now();
  const taken = await Promise.all([
    onRecorderLocations([], now),
    cross('a', 'exit'),
    cross('a', 'exit'),
    onRecorderLocations([], now),
  ]);
  expect(taken).toEqual([undefined, true, true, undefined]);
  expect(await legs()).toEqual(['start - a: 1630 m, 1 stops']);
  expect(await readOpenTrip()).toMatchObject({ fromRef: 'a', points: [] });
});

test('a drive that can’t be recorded is not begun, but the one before it counts', async () => {
  await arriveAtJob();
  await takeRecorderDiags();
  phone.allow({ isForegroundOnly: true });
  expect(await cross('a', 'exit')).toBe(true);
  expect(await diags()).toEqual(['fence gate no_permission']);
  expect(await legs()).toHaveLength(1);
  expect(await readOpenTrip()).toBeNull();

  phone.allow({});
  await locationUpdates!.stop(RECORDER_KEEPER_TASK);
  await cross('a', 'enter');
  expect(await cross('a', 'exit')).toBe(true);
  expect(await diags()).toEqual(['fence start_failed android_service_not_armed']);
  expect(await readOpenTrip()).toBeNull();
});

test('a drive that can’t be recorded again after a pause waits for the next fence', async () => {
  await phone.driveTo(1000);
  await phone.wait(12);
  phone.allow({ isForegroundOnly: true });
  await phone.driveTo(1300);
  expect(await readOpenTrip()).toMatchObject({ paused: true, pause: null, stops: [{}] });
  expect(phone.running()).toBe('ready, start-fence');
});

test('what the phone tells late begins and ends no drive, but the next one is recorded', async () => {
  await arriveAtJob();
  expect(await cross('a', 'exit', true)).toBe(true);
  expect(await readOpenTrip()).toMatchObject({ fromRef: 'start' });
  expect(await cross('a', 'enter')).toBe(true);
  vi.setSystemTime(Date.now() + 4 * 60_000);
  expect(await cross('a', 'exit')).toBe(true);
  expect(await legs()).toEqual(['start - a: 1630 m, 1 stops']);
  expect(await readOpenTrip()).toMatchObject({ fromRef: 'a' });
});

test('a drive next door ends there, though the phone tells of the arrival before the departure', async () => {
  await phone.book({ a: 2000, c: 4000 });
  await phone.driveTo(2000);
  await phone.wait(10);
  await cross('b', 'enter');
  vi.setSystemTime(Date.now() + 60_000);
  await cross('a', 'exit');
  await phone.wait(10);
  await cross('b', 'exit');
  await phone.driveTo(4000);
  await phone.wait(10);
  expect(await legs()).toEqual(['start - a: 1610 m, 0 stops', 'b - c: 1750 m, 0 stops']);
});

test('a drive is recorded though the phone never tells that a neighbour’s fence, entered with the job’s, was left', async () => {
  await phone.book({ a: 2000, c: 4000 });
  await phone.driveTo(2000);
  await cross('b', 'enter');
  await phone.wait(10);
  await phone.driveTo(4000);
  await phone.wait(10);
  expect(await legs()).toEqual(['start - a: 1610 m, 0 stops', 'a - c: 1610 m, 0 stops']);
});

test('a stop whose end the phone told late isn’t kept', async () => {
  await phone.driveTo(1000);
  await phone.wait(30);
  expect(await readOpenTrip()).toMatchObject({ paused: true, pause: {} });
  await onRecorderResume(new Date().toISOString(), true);
  expect(await readOpenTrip()).toMatchObject({ paused: false, pause: null });
  expect(await readOpenTrip()).not.toHaveProperty('stops');
});

test('until the recorder is armed, crossings wait and nothing is located', async () => {
  await phone.book({ a: 2000 });
  await storage.remove(RECORDER_ARM_KEY);
  expect(await cross('a', 'enter')).toBe(false);
  expect(await cross('b', 'enter')).toBe(true); // it only reports where the phone is
  expect(await cross('b', 'exit')).toBe(false);
  await onRecorderLocations([], Date.now());
  expect(phone.running()).toBe('');

  await phone.arm();
  expect(await cross('a', 'enter')).toBe(true);
  const dayBefore = new Date(Date.now() - 24 * 60 * 60_000).toISOString();
  expect(await onMileageFence({ kind: 'job', ref: 'b', type: 'exit', at: dayBefore })).toBe(true);
  expect(await readOpenTrip()).toBeNull();
});

test('another member on the phone neither sees the drive nor adds to it', async () => {
  await arriveAtJob();
  await phone.signIn('bea');
  expect(await cross('a', 'exit')).toBe(false);
  expect(await readOpenTrip()).toBeNull();
  expect(await readRecordedLegs()).toEqual([]);
  await onRecorderResume(new Date().toISOString());
  expect(phone.running()).toBe('');

  await phone.signIn('ann');
  expect(await cross('a', 'exit')).toBe(true);
  expect(await legs()).toEqual(['start - a: 1630 m, 1 stops']);
});

test('a place that the phone has left is watched no longer, however that is told', async () => {
  await phone.driveTo(1000);
  await phone.wait(6);
  expect(phone.running()).toBe('ready, start-fence, resume-fence');
  await phone.book({ a: 2000 });
  await cross('a', 'enter');
  expect(phone.running()).toBe('ready, start-fence');
});
