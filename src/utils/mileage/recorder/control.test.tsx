import { drivingPhone, placeAt } from '../../../../tests/support/drivingPhone';
import { expect, test, vi } from 'vitest';
import { clearAllAuthCaches } from '@/core/identity';
import { backgroundLocation } from '@/platform/backgroundLocation';
import { fences } from '@/platform/fences';
import { storage } from '@/platform/storage';
import { refreshAutoTimer } from '@/timer/autoTimer';
import { autoTimerRegionCap } from '../jobFences';
import { readStops } from '../phoneStops';
import {
  LEGS_KEY,
  LEGS_MISSING_KEY,
  RECORDER_ARM_KEY,
  RECORDER_OPT_IN_KEY,
  RECORDER_STATE_KEY,
  withRecorderLock,
} from '../recorderKeys';
import {
  claimRecorderForSession,
  prepareRecorderForeground,
  readRecordedLegs,
  recorderSignOut,
  setRecorderOptedIn,
  sweepRecorder,
} from './control';
import { isRecorderOptedIn, recorderStatus } from './gate';
import { onMileageFence } from './handlers';
import { startFenceLost } from './nativeTasks';
import { loadState, readOpenTrip } from './store';

vi.mock('@/timer/autoTimer', { spy: true });

const phone = drivingPhone();
const HOUR = 60 * 60_000;

const driveWithStop = async () => {
  await phone.driveTo(1000);
  await phone.wait(12);
  await phone.driveTo(1500);
};

test.each([
  ['allowed all the time', {}, [], 'ok'],
  ['allowed while in use', { isForegroundOnly: true }, [], 'no_permission'],
  ['built without the service', {}, ['FOREGROUND_SERVICE_LOCATION'], 'binary_lacks'],
  ['forgets its fences at each start', {}, ['RECEIVE_BOOT_COMPLETED'], 'binary_lacks'],
])('whether the phone can record: %s', async (_case, location, lacked, status) => {
  phone.allow(location);
  const lackedPermissions = lacked.map((name) => `android.permission.${name}`);
  localStorage.setItem('phone.app', JSON.stringify({ lackedPermissions }));
  expect(await recorderStatus()).toBe(status);
});

test('switched off, the recorder leaves the phone alone and keeps the stops', async () => {
  expect(await autoTimerRegionCap()).toBe(98);
  await driveWithStop();
  await setRecorderOptedIn(false);
  expect(phone.running()).toBe('');
  expect(await autoTimerRegionCap()).toBe(100);
  expect(await readStops()).toHaveLength(1);
  expect(await storage.get(RECORDER_STATE_KEY)).toBeNull();
  await phone.arm();
  expect(phone.running()).toBe('');
});

test('armed without the permission, the recorder stops until it is armed with it', async () => {
  phone.allow({ isForegroundOnly: true });
  await phone.arm();
  expect(phone.running()).toBe('');
  phone.allow({});
  await phone.arm();
  expect(phone.running()).toBe('ready, start-fence');
});

test('the fence around the start point is set once, and anew when it is lost or elsewhere', async () => {
  const watch = vi.spyOn(fences!, 'watch');
  await phone.arm();
  await phone.arm(placeAt(0.3));
  expect(watch).not.toHaveBeenCalled();
  await phone.arm(placeAt(500));
  await fences!.stop('tavrel-mileage-start-fence');
  expect(await startFenceLost()).toBe(true);
  await phone.arm(placeAt(500));
  expect(watch).toHaveBeenCalledTimes(2);
  await phone.arm(null);
  expect(phone.running()).toBe('ready');
  expect(await startFenceLost()).toBe(false);
});

test.each([
  [120, 30, 'inside'],
  [120, 31, undefined],
  [200, 40, 'outside'],
  [140, 20, undefined],
  [40, null, 'inside'],
  [2000, 101, undefined],
])('%s m from the start point, known to %s m: %s', async (metres, accuracy, side) => {
  vi.spyOn(fences!, 'watch').mockResolvedValue();
  const { lat, lng } = placeAt(5000 + metres);
  const fix = { latitude: lat, longitude: lng, accuracy, speed: null, timestamp: Date.now() };
  vi.spyOn(backgroundLocation!, 'lastFix').mockResolvedValue(fix);
  await phone.arm(placeAt(5000));
  expect((await loadState()).state.sides.start).toBe(side);
});

test('signing out ends the drive, and signing in again brings no false alarm', async () => {
  await driveWithStop();
  clearAllAuthCaches();
  await recorderSignOut();
  expect(phone.running()).toBe('');
  await phone.signIn('ann');
  const exit = { kind: 'start', ref: 'start', type: 'exit', at: new Date().toISOString() } as const;
  expect(await onMileageFence(exit)).toBe(false);

  expect(await startFenceLost()).toBe(false);
  await prepareRecorderForeground();
  await phone.arm();
  expect(phone.running()).toBe('ready, start-fence');
  expect(await readOpenTrip()).toBeNull();
  expect(await readStops()).toHaveLength(1);
});

test('who signs out at a job and in again at home has not just left the job', async () => {
  await phone.book({ a: 2000 });
  await phone.driveTo(2000);
  await phone.wait(4);
  clearAllAuthCaches();
  await recorderSignOut();
  await phone.driveTo(0);
  await phone.signIn('ann');
  await phone.arm();
  await phone.book({ a: 2000, b: 1000 });
  await phone.driveTo(1000);
  await phone.wait(4);
  expect((await readRecordedLegs()).map(({ fromRef, toRef }) => [fromRef, toRef])).toEqual([
    ['start', 'a'],
    ['start', 'b'],
  ]);
});

test('a drive recorded while the clock was a day ahead doesn’t hold up those that follow', async () => {
  await phone.book({ a: 2000 });
  vi.setSystemTime(Date.now() + 24 * HOUR);
  await phone.driveTo(1000);
  vi.setSystemTime(Date.now() - 24 * HOUR);
  await phone.arm();
  await phone.driveTo(2000);
  await phone.wait(4);
  expect(phone.running()).toBe('ready, start-fence');
  await phone.driveTo(0);
  await phone.wait(4);
  expect(await readRecordedLegs()).toMatchObject([{ date: '2025-04-10', fromRef: 'a', toRef: 'end' }]);
});

test('who signs out while the recorder is being claimed stays signed out', async () => {
  const { get } = storage;
  vi.spyOn(storage, 'get').mockImplementation(async (key) => {
    if (key === RECORDER_ARM_KEY) {
      clearAllAuthCaches();
      void recorderSignOut();
    }
    return get(key);
  });
  expect(await claimRecorderForSession()).toBe(false);
  vi.restoreAllMocks();
  await withRecorderLock(async () => {});
  expect(phone.running()).toBe('');
});

test('who has signed in meanwhile is not stopped by an earlier sign-out', async () => {
  expect(await Promise.all([claimRecorderForSession(), recorderSignOut()])).toEqual([true, undefined]);
  expect(phone.running()).toBe('ready, start-fence');
});

test('once its owner is back from another’s sign-in, the job timer makes room for the recorder again', async () => {
  await phone.signIn('bea');
  await prepareRecorderForeground();
  await phone.signIn('ann');
  vi.mocked(refreshAutoTimer).mockClear();
  await phone.arm();
  await phone.arm();
  expect(vi.mocked(refreshAutoTimer).mock.calls).toEqual([['settings']]);
});

test('a crew member can’t switch it on, and the owner finds it as it was', async () => {
  await phone.signIn('kit', 'operator');
  await storage.set(RECORDER_OPT_IN_KEY, '0');
  await setRecorderOptedIn(true);
  expect(await isRecorderOptedIn()).toBe(false);
  expect(phone.running()).toBe('');
});

test('a drive whose end was missed is dropped after four hours', async () => {
  await driveWithStop();
  const { startedAt } = (await readOpenTrip())!;
  await sweepRecorder(startedAt + 4 * HOUR);
  expect(await readOpenTrip()).not.toBeNull();
  await sweepRecorder(startedAt + 4 * HOUR + 1);
  expect(await readOpenTrip()).toBeNull();
  expect(phone.running()).toBe('ready, start-fence');
  expect(await readStops()).toHaveLength(1);
});

test('drives are kept for 14 days, and never read from a broken record', async () => {
  const leg = (date: string, fields = {}) => ({ date, fromRef: 'start', toRef: 'a', metres: 5, ...fields });
  const list = [
    leg('2025-03-25'),
    leg('2025-03-26'),
    leg('2025-03-27', { metres: null }),
    leg('2025-03-28', { metres: '5' }),
    leg('2025-03-29', { metres: -5 }),
    null,
  ];
  await storage.set(LEGS_KEY, JSON.stringify(list));
  await storage.set(LEGS_MISSING_KEY, '["2025-03-25","2025-03-30"]');
  expect(await readRecordedLegs()).toEqual([leg('2025-03-26')]);
  await sweepRecorder();
  expect(JSON.parse((await storage.get(LEGS_KEY))!)).toEqual(list.slice(1, 5));
  expect(await storage.get(LEGS_MISSING_KEY)).toBe('["2025-03-30"]');
});
