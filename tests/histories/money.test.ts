// Plays what can happen to a business's money, at random, against the real database and functions.
//
// For more and other histories:
//   HISTORIES=10000 SEED=7 npm test -- tests/histories/money
// To repeat a failure by its seed and "path":
//   SEED=1005 HISTORY=132:3:1 npm test -- tests/histories/money

import * as fc from 'fast-check';
import Stripe from 'stripe';
import { afterAll, beforeAll, test, vi } from 'vitest';
import * as device from './device';
import { newPhone, resetApp } from './money/phone';
import { histories } from './money/steps';
import type { currentTown, Town } from './money/town';

// Each phone has modules of its own, but all use this file's devices.
const world = vi.hoisted(() => ({}) as { device: typeof device; currentTown: typeof currentTown });
vi.mock('@/platform/storage', () => ({
  storage: new Proxy({}, { get: (_target, name) => world.device.storage[name as 'get'] }),
}));
vi.mock('@/platform/lock', () => ({
  exclusively: (name: string, task: () => Promise<unknown>) => world.device.exclusively(name, task),
}));
vi.mock('@/platform/network', () => ({
  network: { read: async () => ({ isConnected: true, isInternetReachable: true }) },
}));
vi.mock('@/platform/appState', () => ({ getAppState: () => 'active', onAppStateChange() {} }));
vi.mock('@/platform/biometrics', () => ({ checkDeviceOwner: async () => 'passed' }));
vi.mock('@/platform/cardKit', () => {
  let secret = '';
  const cardKit = {
    configure: async () => {},
    prepareSheet: async ({ clientSecret }: { clientSecret: string }) => {
      secret = clientSecret;
      return {};
    },
    presentSheet: () =>
      world
        .currentTown()
        .region.cards.paySheet(secret)
        .then(
          () => ({}),
          ({ message }: Error) => ({ error: { code: 'Failed', message } }),
        ),
  };
  return { findCardKit: () => cardKit };
});
vi.mock('@/core/dialogs', () => ({
  toast() {},
  toastSuccess() {},
  longToast() {},
  toastError() {},
  alertDialog: async () => {},
  confirmDialog: async () => true,
  // Any of the answers, but the same one when a history is played again.
  chooseDialog: async (request: object) =>
    [0, 1, null][
      Array.from(JSON.stringify(request), (sign) => sign.charCodeAt(0)).reduce((a, b) => a + b) % 3
    ],
}));
vi.mock('@/core/logging/breadcrumbs', () => ({ breadcrumb() {} }));
vi.mock('@/core/logging/logger', () => ({ logger: { logEvent() {}, logError() {} } }));
// Otherwise the app would repeat failed reads after a pause.
vi.mock('@/core/logging/status', () => ({ StatusTracker: { getStatus: () => 'offline', setStatus() {} } }));
vi.mock('@/core/net', async (original) => ({
  ...(await original<typeof import('@/core/net')>()),
  pause: async () => {},
}));

const COUNT = Number(process.env.HISTORIES ?? 300);
const SEED = Number(process.env.SEED ?? 1);
const { HISTORY } = process.env;
const SIDE_BY_SIDE = HISTORY ? 1 : 5;

let towns: Town[] = [];
let play: typeof import('./money/play').play;
let disconnect = () => {};

beforeAll(async () => {
  world.device = device;
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(Stripe.prototype, 'getInitialNetworkRetryDelay').mockReturnValue(0);
  const phones = Array.from({ length: SIDE_BY_SIDE }, () => [newPhone(), newPhone()]);
  for (const phone of phones.flat()) await phone.open(resetApp);

  // Imported only after the phones have reset modules. So all backends share one copy of each, and recognise each
  // other's errors.
  const { connectTowns, currentTown, Town } = await import('./money/town');
  ({ play } = await import('./money/play'));
  world.currentTown = currentTown;
  towns = await Promise.all(phones.map((pair) => Town.open(pair)));
  const backToTowns = connectTowns(towns);
  const backToDevices = device.connectDevices();
  disconnect = () => {
    backToDevices();
    backToTowns();
  };
});
afterAll(async () => {
  await Promise.all(towns.map((town) => town.backend.close()));
  disconnect();
});

test(
  'no money is asked for twice, counted twice or lost, whatever the network does',
  { timeout: COUNT * 10_000 },
  async () => {
    let failed: Town | undefined;
    const playMany = (town: Town, index: number) => {
      const property = fc.asyncProperty(histories, async (history) => {
        // After a failure, only the failed run goes on: it looks for its shortest failing history.
        if (failed && failed !== town) return;
        try {
          await town.visit(() => play(history, town));
        } catch (failure) {
          failed ??= town;
          if (failed === town) throw failure;
        }
      });
      const numRuns = Math.ceil(COUNT / SIDE_BY_SIDE);
      return fc.assert(property, { seed: SEED + index, numRuns, path: HISTORY, endOnFailure: !!HISTORY });
    };
    await Promise.all(towns.map(playMany));
  },
);
