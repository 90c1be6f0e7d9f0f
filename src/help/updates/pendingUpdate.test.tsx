/*
 * Tests the restart row and the nudge against a played update service and an IndexedDB held in
 * memory. Before each test the storage is emptied, "new" is downloaded, no trip is open and the
 * page is visible. A test then changes one of these conditions and looks at the toasts, the busy
 * reports, the stored attempt or the calls of reload.
 */
import 'fake-indexeddb/auto';
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playUpdateService } from '../../../tests/support/updateService.ts';
import { findAndPress, isOff } from '../../../tests/support/taps.ts';
import { __registerToastHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { updates } from '@/platform/updates';
import type { OpenTrip } from '@/utils/mileage/openTrip';
import * as recorder from '@/utils/mileage/recorder/store';
import { PendingAppUpdate } from './PendingAppUpdate';
import { PendingUpdateNudge } from './PendingUpdateNudge';
import { readRestartAttempt, recordRestartAttempt } from '@/app/help/restartMemory';

const ROW = /^Restart to apply update/;

const service = playUpdateService();
const readOpenTrip = vi.spyOn(recorder, 'readOpenTrip');
const visibility = vi.spyOn(document, 'visibilityState', 'get');
const toasts: string[] = [];
let busy: boolean[];

beforeEach(async () => {
  // A restart attempt or a told id left by an earlier test would keep the row or the toast away.
  await storage.remove(...(await storage.keys()));
  await service.download('new');
  service.reload.mockClear();
  readOpenTrip.mockResolvedValue(null);
  visibility.mockReturnValue('visible');
  // One of the cases below sets this shared object to "production", so it is put back each time.
  updates.installed.channel = 'testing';
  toasts.length = 0;
  busy = [];
  __registerToastHost(({ message }) => toasts.push(message));
});
afterEach(cleanup);

function openSettings(prepareToRestart: () => boolean | Promise<boolean> = () => true) {
  const note = (isBusy: boolean) => void busy.push(isBusy);
  return render(
    <PendingAppUpdate prepareToRestart={prepareToRestart} disabled={false} onBusyChange={note} />,
  );
}

/** Waits until the storage has answered all earlier calls. */
const settle = () => act(() => storage.keys());

test('the app restarts into the update, and its screen stays busy until then', async () => {
  openSettings();
  await findAndPress(ROW);
  await vi.waitFor(() => expect(service.reload).toHaveBeenCalled());
  expect(await readRestartAttempt()).toMatchObject({ downloadedId: 'new', runningId: 'old' });
  // The played reload returns without ending the page, so the row can be seen to stay off after
  // the restart was asked for.
  expect(isOff(ROW)).toBe(true);
  expect(busy).toEqual([true]);
});

// The cases stop the restart at three points: before the screen is asked to prepare, while the
// attempt is being stored, and at the reload itself.
test.each([
  [
    'a drive is being recorded',
    () => readOpenTrip.mockResolvedValue({} as OpenTrip),
    'updateRestartTripBusy',
  ],
  [
    'the attempt can’t be stored',
    () => vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('full')),
    'updateRestartFailed',
  ],
  [
    'the phone refuses',
    () => service.reload.mockRejectedValueOnce(new Error('refused')),
    'updateRestartFailed',
  ],
] as const)('it stays on offer when %s', async (_case, begin, text) => {
  begin();
  openSettings();
  await findAndPress(ROW);
  await vi.waitFor(() => expect(toasts).toEqual([t(`settings.${text}`)]));
  expect(busy).toEqual([true, false]);
  await vi.waitFor(() => expect(isOff(ROW)).toBe(false));
  // When the phone refuses, the attempt was already stored, so null shows that it was cleared
  // again.
  expect(await readRestartAttempt()).toBeNull();
});

test('nothing restarts when the screen has work left, or was closed meanwhile', async () => {
  openSettings(() => false);
  await findAndPress(ROW);
  await vi.waitFor(() => expect(busy).toEqual([true, false]));
  cleanup();

  // This promise keeps prepareToRestart waiting until the row is gone. Its late "true" must then
  // lead neither to a reload nor to a toast.
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const { unmount } = openSettings(() => promise);
  await findAndPress(ROW);
  unmount();
  resolve(true);
  // The closing false arrives even after the unmount, so a parent that is still there isn't left
  // busy.
  await vi.waitFor(() => expect(busy).toEqual([true, false, true, false]));
  expect(service.reload).not.toHaveBeenCalled();
  expect(toasts).toEqual([]);
});

test.each([
  ['on the channel of the stores', () => void (updates.installed.channel = 'production')],
  ['that runs already', () => service.download('old')],
  ['that didn’t come up after a restart', () => recordRestartAttempt('new', 'old')],
])('no restart is offered into an update %s', async (_case, begin) => {
  await begin();
  openSettings();
  render(<PendingUpdateNudge />);
  await settle();
  // The second round covers storage calls that begin only after the first round was answered.
  await settle();
  expect(screen.queryByRole('button')).toBeNull();
  expect(toasts).toEqual([]);
});

test('each update is told of once, when the app is in front', async () => {
  const told = t('settings.updateReadyNudge');
  visibility.mockReturnValue('hidden');
  render(<PendingUpdateNudge />);
  await settle();
  await settle();
  expect(toasts).toEqual([]);

  visibility.mockReturnValue('visible');
  // The same mounted nudge tries again on this event, since its first try ended before hasBegun
  // was set.
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  await vi.waitFor(() => expect(toasts).toEqual([told]));

  cleanup();
  // A new mount starts with a fresh hasBegun, so here only the stored id keeps the toast away.
  render(<PendingUpdateNudge />);
  await settle();
  await settle();
  expect(toasts).toEqual([told]);
  // The new id runs the effect again in the mounted nudge, and it differs from the stored "new".
  await service.download('newer');
  await vi.waitFor(() => expect(toasts).toEqual([told, told]));
});
