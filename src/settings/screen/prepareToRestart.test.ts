/*
 * Tests when `prepareToRestartForUpdate` lets the app restart: no logo upload is running, the
 * edits are saved, and the settings are still in front. Each test starts with an unsaved edit in
 * the shared settings store.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { navigationRef } from '@/app/navigation/ref';
import { t } from '@/i18n/messages';
import * as appState from '@/platform/appState';
import { noteExclusiveWork } from './exclusiveWork';
import { prepareToRestartForUpdate } from './prepareToRestart';
import { settingsStore } from './store';

const backend = freshBackend();
const phone = freshPhone(backend);
const PATCH = { path: '/rest/v1/profiles', method: 'PATCH' };

/**
 * Counts up across the tests, so each one types a new phone number and has something to save.
 */
let typed = 0;

beforeEach(async () => {
  // No navigator is mounted here, so the route is faked; otherwise the settings would never count
  // as being in front.
  vi.spyOn(navigationRef, 'getCurrentRoute').mockReturnValue({ key: '', name: 'Settings' });
  const settings = settingsStore();
  await settings.fetchInitialData();
  settings.editProfile((old) => ({
    ...old,
    business_name: 'Fern',
    email: 'olive@field.example',
    phone: String(++typed),
  }));
});

test('what was typed last is saved before the app restarts', async () => {
  expect(await prepareToRestartForUpdate()).toBe(true);
  expect(backend.faults.requests(PATCH)).toHaveLength(1);
});

test('an app that can’t save goes on running, and says why', async () => {
  backend.faults.next(PATCH, 'cut');
  expect(await prepareToRestartForUpdate()).toBe(false);
  expect(phone.toasts).toContain(t('settings.settingsNotSavedBody'));
  // The fault hit one request only. The edit was kept after the failure, so the second try saves
  // it.
  expect(await prepareToRestartForUpdate()).toBe(true);
});

test('an app that was left during the save goes on running', async () => {
  const save = backend.faults.next(PATCH, 'late-answer');
  const prepared = prepareToRestartForUpdate();
  // The app may go to the background only once the save is under way. This proves that the screen
  // is checked after the save, not just before it.
  await vi.waitFor(() => expect(backend.faults.requests(PATCH)).toHaveLength(1));
  const state = vi.spyOn(appState, 'getAppState').mockReturnValue('background');
  save.release();
  expect(await prepared).toBe(false);
  state.mockRestore();
});

test('a logo that is being uploaded keeps the app running', async () => {
  noteExclusiveWork({ isUploadingLogo: true });
  expect(await prepareToRestartForUpdate()).toBe(false);
  // The flag belongs to the module, not to this test, so it must be cleared by hand.
  noteExclusiveWork({ isUploadingLogo: false });
  expect(await prepareToRestartForUpdate()).toBe(true);
});
