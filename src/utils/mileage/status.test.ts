import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { readMileageStatus, realStatusDeps } from './status';

type Deps = typeof realStatusDeps;

const deps: Deps = {
  recorderStatus: async () => 'ok',
  optedIn: async () => true,
  servicesOn: async () => true,
  autoTimerOn: async () => true,
  getItem: async () => null,
};
const holds = (key: string) => ({ getItem: async (name: string) => (name === key ? '1' : null) });
const attention = { kind: 'attention', canRecord: true };

test.each<[string, Partial<Deps>, object]>([
  ['all is well', {}, { kind: 'on', canRecord: true }],
  ['never switched on', { optedIn: async () => false }, { kind: 'off', canRecord: true }],
  [
    'a phone that can’t record',
    { recorderStatus: async () => 'binary_lacks' },
    { kind: 'off', canRecord: false },
  ],
  [
    'the same with mileage on',
    { recorderStatus: async () => 'binary_lacks', ...holds('MILEAGE_TURNED_ON_V1') },
    { kind: 'lookup', canRecord: false },
  ],
  [
    'location not allowed all the time',
    { recorderStatus: async () => 'no_permission', servicesOn: async () => false },
    { ...attention, cause: 'permission' },
  ],
  ['location switched off', { servicesOn: async () => false }, { ...attention, cause: 'location_off' }],
  ['no job timer', { autoTimerOn: async () => false }, { ...attention, cause: 'auto_timer_off' }],
  [
    'a job timer that mileage had switched on',
    { autoTimerOn: async () => false, ...holds('MILEAGE_AUTO_TIMER_ENABLED_AT_V1') },
    { ...attention, cause: 'auto_timer_off', autoTimerWasOnByMileage: true },
  ],
  ['no answer', { servicesOn: () => Promise.reject(new Error()) }, { kind: 'off', canRecord: false }],
])('status: %s', async (_case, changes, status) => {
  expect(await readMileageStatus({ ...deps, ...changes })).toEqual(status);
});
