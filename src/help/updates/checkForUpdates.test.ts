/*
 * Tests when maybeCheckForUpdates begins a check, what it downloads and how it logs failures, with
 * a mocked service and times passed in place of the real clock. The tested module keeps its last
 * start time from test to test, which is why the tests move on by whole days.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { updates } from '@/platform/updates';
import type { UpdateService } from '@/platform/updates/types';
import { maybeCheckForUpdates } from './checkForUpdates';

const MINUTE = 60_000;
/** Each test starts a day later, so that earlier checks don't count. */
let start = Date.parse('2025-04-10');

const check = vi.fn<UpdateService['check']>();
const download = vi.fn<UpdateService['download']>();
const logEvent = vi.spyOn(logger, 'logEvent').mockReturnValue();
const logError = vi.spyOn(logger, 'logError').mockReturnValue();

beforeEach(() => {
  start += 24 * 60 * MINUTE;
  updates.service = { check, download };
  check.mockResolvedValue({ isAvailable: false });
});
// Clearing drops the recorded calls but not the answers, so beforeEach sets the answer of check
// anew.
afterEach(() => void vi.clearAllMocks());

const returnAfter = (minutes: number) => maybeCheckForUpdates('foreground', start + minutes * MINUTE);

test('returns to the app look for updates every 15 minutes, a launch always', async () => {
  await returnAfter(0);
  expect(returnAfter(10)).toBeNull();
  await maybeCheckForUpdates('launch', start + 10 * MINUTE);
  // The launch at minute 10 moved the start of the interval, so minute 15 is only 5 minutes later.
  // Minute 25 is exactly 15 minutes later, which is enough.
  expect(returnAfter(15)).toBeNull();
  await returnAfter(25);
  expect(check).toHaveBeenCalledTimes(3);
});

test('a trigger that meets a running check is dropped, and doesn’t put off the next one', async () => {
  const { promise, resolve } = Promise.withResolvers<{ isAvailable: boolean }>();
  check.mockReturnValueOnce(promise);
  const running = maybeCheckForUpdates('launch', start);
  expect(returnAfter(14)).toBeNull();
  expect(maybeCheckForUpdates('launch', start + 14 * MINUTE)).toBeNull();
  resolve({ isAvailable: false });
  await running;
  // Had the dropped launch at minute 14 counted as a start, this trigger would come 1 minute after
  // it and be turned down.
  expect(returnAfter(15)).not.toBeNull();
});

test('only an update that is there is downloaded', async () => {
  await returnAfter(0);
  expect(download).not.toHaveBeenCalled();
  check.mockResolvedValue({ isAvailable: true, updateId: 'new' });
  download.mockResolvedValue({ isNew: true, updateId: 'new' });
  await returnAfter(15);
  expect(logEvent.mock.lastCall).toEqual([
    'ota_fetched',
    expect.objectContaining({ trigger: 'foreground', is_new: true, downloaded_id: 'new' }),
  ]);
});

test('a failure is only logged, and the next trigger tries again', async () => {
  // The second failure is a plain string without a message property, so its logged text comes from
  // String(failure).
  check.mockRejectedValueOnce(new Error('No network')).mockRejectedValueOnce('broken');
  await returnAfter(0);
  await returnAfter(15);
  // The stack is left out of the comparison, as it differs from run to run.
  expect(logError.mock.calls.map(([name, , message]) => [name, message])).toEqual([
    ['ota_check_failed', 'No network'],
    ['ota_check_failed', 'broken'],
  ]);
  await returnAfter(30);
  expect(check).toHaveBeenCalledTimes(3);
});
