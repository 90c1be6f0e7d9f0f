import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { storage } from '@/platform/storage';
import {
  OTA_RESTART_ATTEMPT_KEY,
  readRestartAttempt,
  recordRestartAttempt,
  restartOffer,
} from './restartMemory';

test.each([
  ['the app runs something else after a restart into it', { into: 'X', running: 'Y' }, 'blocked', true],
  ['another one was tried', { into: 'Z', running: 'Y' }, 'offer', false],
  ['the one that was tried runs now', { into: 'Z', running: 'X' }, 'offer', false],
  ['the phone doesn’t say what runs', { into: 'X', running: null }, 'blocked', true],
] as const)('an update when %s', async (_case, { into, running }, expected, isKept) => {
  await recordRestartAttempt('X', 'Y');
  expect(await restartOffer(into, running)).toBe(expected);
  expect((await readRestartAttempt()) !== null).toBe(isKept);
});

test.each(['', 'no JSON', '"X"', '{"runningId":"Y"}', '{"downloadedId":""}'])(
  'an update is offered where the phone remembers %j',
  async (stored) => {
    await storage.set(OTA_RESTART_ATTEMPT_KEY, stored);
    expect(await restartOffer('X', 'Y')).toBe('offer');
  },
);
