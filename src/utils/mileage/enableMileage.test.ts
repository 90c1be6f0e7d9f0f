import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '../../../tests/support/clock';
import {
  type EnableDeps,
  enableMileage,
  mileageEnableInFlight,
  realEnableDeps,
  resumeMileageEnable,
} from './enableMileage';
import type { MileageContext } from './records';

const context = {
  businessId: 'ann',
  userId: 'ann',
  role: 'owner',
  country: 'AU',
  tz: 'Australia/Brisbane',
  start: { point: { lat: -27, lng: 153 }, label: 'Home' },
} as MileageContext;

let stored: Record<string, string>;
const dialogs = { disclosure: vi.fn(async () => true), batteryPrompt: vi.fn(async () => true) };

/** An owner's phone that the app may locate all the time, with the job timer off */
function phone(changes: Partial<EnableDeps> = {}) {
  const deps = {
    ...realEnableDeps,
    isAndroid: true,
    loadContext: async () => context,
    ensureStarted: vi.fn(async () => null),
    recorderStatus: async () => 'ok',
    isOptedIn: async () => stored.MILEAGE_RECORDER_ON === '1',
    setOptedIn: async () => void (stored.MILEAGE_RECORDER_ON = '1'),
    arm: vi.fn(async () => {}),
    autoTimerOn: async () => stored.AUTOTIMER_ENABLED === '1',
    autoTimerCapable: () => true,
    autoTimerDeliverySafe: async () => true,
    setAutoTimerOn: async () => void (stored.AUTOTIMER_ENABLED = '1'),
    getItem: async (key) => stored[key] ?? null,
    setItem: async (key, text) => void (stored[key] = text),
    openSettings: vi.fn(async () => {}),
    ...changes,
  } satisfies EnableDeps;
  return deps;
}

const fails = () => Promise.reject(new Error('No answer'));

beforeEach(() => {
  setClock('2025-04-10T23:30[UTC]');
  stored = {};
  vi.clearAllMocks();
});

test('switching on arms the recorder for the business’s day, and asks about the battery only once', async () => {
  const deps = phone();
  expect(await enableMileage(dialogs, deps)).toEqual({ kind: 'on', autoTimer: 'turned_on' });
  expect(dialogs.disclosure).toHaveBeenLastCalledWith({ withAutoTimer: true });
  const day = { date: '2025-04-11', tz: 'Australia/Brisbane', start: context.start!.point, km: true };
  expect(deps.arm).toHaveBeenCalledExactlyOnceWith(day);
  const now = String(Date.now());
  expect(stored).toMatchObject({
    MILEAGE_TURNED_ON_V1: '1',
    MILEAGE_AUTO_TIMER_PENDING_V1: '',
    MILEAGE_AUTO_TIMER_ENABLED_AT_V1: now,
  });

  expect(await enableMileage(dialogs, deps)).toEqual({ kind: 'on', autoTimer: 'already_on' });
  expect(dialogs.disclosure).toHaveBeenLastCalledWith({ withAutoTimer: false });
  expect(dialogs.batteryPrompt).toHaveBeenCalledTimes(1);
  expect(deps.openSettings).toHaveBeenCalledTimes(1);
});

test.each<[string, Partial<EnableDeps>, string, Record<string, string>?]>([
  ['office staff', { loadContext: async () => ({ ...context, role: 'office' }) }, 'not_eligible'],
  ['a British business', { loadContext: async () => ({ ...context, country: 'GB' }) }, 'not_eligible'],
  ['no signal', { loadContext: fails }, 'failed'],
  ['a log that can’t be begun', { ensureStarted: fails }, 'failed'],
  ['a phone that can’t record', { recorderStatus: fails }, 'lookup_only', { MILEAGE_TURNED_ON_V1: '1' }],
])('nobody is asked about the location for %s', async (_case, changes, kind, keys = {}) => {
  expect(await enableMileage(dialogs, phone(changes))).toEqual({ kind });
  expect(dialogs.disclosure).not.toHaveBeenCalled();
  expect(stored).toEqual(keys);
});

test('an owner who declines leaves nothing on the phone', async () => {
  dialogs.disclosure.mockResolvedValueOnce(false);
  expect(await enableMileage(dialogs, phone())).toEqual({ kind: 'declined' });
  expect(stored).toEqual({});
});

test('mileage isn’t on when the phone’s recordings can’t be made the owner’s', async () => {
  const requestPermission = vi.fn(async () => 'ok' as const);
  const deps = phone({
    setOptedIn: async () => {},
    recorderStatus: async () => 'no_permission',
    requestPermission,
  });
  expect(await enableMileage(dialogs, deps)).toEqual({ kind: 'failed' });
  expect(requestPermission).not.toHaveBeenCalled();
});

test.each([
  ['soon', 23.9, 'turned_on'],
  ['a day later', 24, 'left_off'],
])('an owner who comes back from the settings %s finds mileage on', async (_case, hours, autoTimer) => {
  const recorderStatus = vi.fn<EnableDeps['recorderStatus']>(async () => 'no_permission');
  const deps = phone({
    recorderStatus,
    requestPermission: fails,
    permissionState: async () => 'foreground_only',
  });
  const waiting = { kind: 'needs_settings', permission: 'foreground_only' };
  expect(await enableMileage(dialogs, deps)).toEqual(waiting);
  expect(stored).toMatchObject({ MILEAGE_RECORDER_ON: '1', MILEAGE_RECORDING_SEEN_OK_V1: '0' });
  expect(await resumeMileageEnable(dialogs, deps)).toEqual(waiting);

  vi.setSystemTime(Date.now() + hours * 60 * 60_000);
  recorderStatus.mockResolvedValue('ok');
  expect(await resumeMileageEnable(dialogs, deps)).toEqual({ kind: 'on', autoTimer });
});

test('what fails on the way doesn’t keep mileage from being on', async () => {
  const setItem = vi.fn(fails);
  const deps = phone({
    autoTimerDeliverySafe: async () => false,
    arm: vi.fn(fails),
    openSettings: vi.fn(fails),
    setItem,
  });
  expect(await enableMileage(dialogs, deps)).toEqual({ kind: 'on', autoTimer: 'unsafe_binary' });
  expect(await resumeMileageEnable(dialogs, phone({ isOptedIn: async () => false }))).toEqual({
    kind: 'declined',
  });
});

test('a switch-on counts as under way until it ends, but no longer than a quarter of an hour', async () => {
  let answer: (isAccepted: boolean) => void = () => {};
  dialogs.disclosure.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const run = enableMileage(dialogs, phone());
  expect(mileageEnableInFlight(Date.now() + 899_999)).toBe(true);
  expect(mileageEnableInFlight(Date.now() + 900_000)).toBe(false);
  await vi.waitFor(() => expect(dialogs.disclosure).toHaveBeenCalled());
  answer(false);
  await run;
  expect(mileageEnableInFlight()).toBe(false);
});
