/*
 * Runs the push registration against a test backend and a simulated phone, and checks which tokens
 * the backend holds afterwards. The phone, the queued faults, the two stored keys and the member's
 * token are reset before each test, so each starts with nothing registered. The sign-in is made
 * once and shared.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { phone } from '../../../tests/support/pushPhone.ts';
import { getPushPermissionStatus, registerForPushNotifications, unregisterPushToken } from './registration';

// Vitest moves this call above the imports, so the registration code gets the simulated phone as
// its push module.
vi.mock('@/platform/push', () => import('../../../tests/support/pushPhone.ts'));

const backend = freshBackend();

const PROFILES = { path: '/rest/v1/profiles' };
const register = () => registerForPushNotifications(people.crew.id);
const setToken = (token: string | null) =>
  backend.regions.AU.db.query('update profiles set push_token = $1 where id = $2', [token, people.crew.id]);
const tokens = async () =>
  (await backend.regions.AU.db.query('select token from push_tokens')).rows.map(({ token }) => token);
/**
 * Stored as text in milliseconds, as the registration does. The wait is 30 days, so 29 falls just
 * inside it and 31 just outside.
 */
const askedDaysAgo = (days: number) =>
  storage.set('push_permission_asked_at', String(Date.now() - days * 86_400_000));

beforeAll(() => signInApp(backend, 'crew'));
beforeEach(async () => {
  vi.stubEnv('EXPO_PUBLIC_PUSH_PROJECT_ID', 'project');
  phone.reset();
  backend.faults.reset();
  await storage.remove('push_token_registered', 'push_permission_asked_at');
  await setToken(null);
});

test('a phone is registered once, and forgotten at the sign-out', async () => {
  phone.permission = 'unasked';
  await register();
  // This call finds the token's hash already in the profile and returns before saving, so the
  // PATCH count stays at 1.
  await register();
  expect(await tokens()).toEqual([phone.token]);
  expect(backend.faults.requests({ ...PROFILES, method: 'PATCH' })).toHaveLength(1);

  await unregisterPushToken();
  expect(await tokens()).toEqual([]);
  // Drops the requests recorded so far, so that the last check sees only the second sign-out. That
  // one finds no stored token and returns without asking the backend.
  backend.faults.reset();
  await unregisterPushToken();
  expect(backend.faults.requests(PROFILES)).toEqual([]);
});

test("a sign-out leaves the member's newer phone", async () => {
  await register();
  // Acts as a second phone that registers later. The hash in the row no longer matches this
  // phone's token, so the sign-out updates no row.
  await setToken('ExponentPushToken[newer]');
  await unregisterPushToken();
  expect(await tokens()).toEqual(['ExponentPushToken[newer]']);
});

test('a failed read still registers, and a failed removal can be made again', async () => {
  // A read that fails counts as "not saved", so the token is written anyway.
  backend.faults.next({ ...PROFILES, method: 'GET' }, { status: 400 });
  await register();
  backend.faults.next({ ...PROFILES, method: 'PATCH' }, { status: 400 });
  await unregisterPushToken();
  expect(await tokens()).toEqual([phone.token]);
  // The stored token is removed only after the backend has cleared its own, so this second attempt
  // still knows which token to clear.
  await unregisterPushToken();
  expect(await tokens()).toEqual([]);
});

test.each([
  ['refused', 29, { asked: 0, settings: 0 }],
  ['refused', 31, { asked: 1, settings: 0 }],
  ['refused for good', 29, { asked: 0, settings: 0 }],
  ['refused for good', 31, { asked: 0, settings: 1 }],
] as const)('%s %i days ago, two starts', async (permission, days, expected) => {
  phone.permission = permission;
  await askedDaysAgo(days);
  // Agrees to every dialog, so the settings open whenever the app offers them.
  __registerDialogHost(async () => true);
  const openSettings = vi.spyOn(links, 'openSettings').mockClear();
  await register();
  // The first start has stored a new time of asking, so this one is inside the 30 days again and
  // the counts can't reach 2.
  await register();
  expect({ asked: phone.timesAsked, settings: openSettings.mock.calls.length }).toEqual(expected);
  expect(await tokens()).toEqual([]);
});

test('an emulator is neither asked nor registered', async () => {
  Object.assign(phone, { isRealPhone: false, permission: 'unasked' });
  await register();
  expect([phone.timesAsked, await tokens()]).toEqual([0, []]);
});

test.each([
  ['provisional', true],
  ['unasked', false],
] as const)('notices count as allowed when %s: %s', async (permission, expected) => {
  phone.permission = permission;
  expect(await getPushPermissionStatus()).toBe(expected);
});
