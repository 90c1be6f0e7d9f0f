import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { checkMileageHealth, type HealthDeps } from './health';

const DAY_MS = 24 * 60 * 60_000;

let now: number;
let memory: string | null;
let deps: HealthDeps;

beforeEach(() => {
  now = Date.parse('2025-04-10T08:00:00Z');
  memory = null;
  deps = {
    recorderStatus: async () => 'ok',
    optedIn: async () => true,
    servicesOn: async () => true,
    fenceLost: async () => false,
    getItem: async () => memory,
    setItem: async (_key, text) => void (memory = text),
    notify: vi.fn(async () => true),
    now: () => now,
    seenWorking: async () => true,
    enableInFlight: () => false,
  };
});

const check = (changes: Partial<HealthDeps> = {}, days = 0) => {
  now += days * DAY_MS;
  return checkMileageHealth({ ...deps, ...changes });
};
const permissionLost: Partial<HealthDeps> = { recorderStatus: async () => 'no_permission' };

test('a lost permission is told once until it was back', async () => {
  expect(await check(permissionLost)).toBe('permission');
  expect(await check(permissionLost, 30)).toBeNull();
  expect(await check()).toBeNull();
  expect(await check(permissionLost)).toBe('permission');
});

test('each other cause is told again after a week', async () => {
  const off = { servicesOn: async () => false };
  expect(await check(off)).toBe('location_off');
  expect(await check({ fenceLost: async () => true }, 1)).toBe('stopped_by_phone');
  expect(await check(off, 5.9)).toBeNull();
  expect(await check(off, 0.1)).toBe('location_off');
});

test('a notice that couldn’t be shown comes the next time, also after a broken record', async () => {
  memory = 'no record';
  expect(await check({ ...permissionLost, notify: async () => false })).toBeNull();
  expect(await check(permissionLost)).toBe('permission');
});

test.each<[string, Partial<HealthDeps>]>([
  ['all is well', {}],
  ['mileage is off', { ...permissionLost, optedIn: async () => false }],
  ['mileage is being switched on', { ...permissionLost, enableInFlight: () => true }],
  ['the permission was never given', { ...permissionLost, seenWorking: async () => false }],
  ['this phone can’t record', { recorderStatus: async () => 'binary_lacks' }],
  ['the phone gives no answer', { fenceLost: () => Promise.reject(new Error()) }],
])('no notice while %s', async (_case, changes) => {
  expect(await check(changes)).toBeNull();
  expect(deps.notify).not.toHaveBeenCalled();
});
