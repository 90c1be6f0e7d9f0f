import 'fake-indexeddb/auto';
import { cleanup, renderHook } from '@testing-library/react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { getClient } from '@/core/backend/state';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches, getCachedRole, subscribeMemberPermissions } from '@/core/identity';
import { pause } from '@/core/net';
import { canSeeFinances } from '@/core/permissions';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { phone } from '../../tests/support/pushPhone.ts';
import { useAppEvents } from './appEvents';
import { bootAuthGate } from './boot';
import { connectReplay } from './replaySteps';
import { createRoot } from './root';

vi.mock('@/platform/push', () => import('../../tests/support/pushPhone.ts'));

const backend = freshBackend();
connectReplay();

const members = { path: '/rest/v1/business_members' };
const returnToApp = () => void document.dispatchEvent(new Event('visibilitychange'));

/** Whether the office sees the finances, after each reading of its rights from now on. */
function watchFinances(): boolean[] {
  const seen: boolean[] = [];
  onTestFinished(subscribeMemberPermissions(() => seen.push(canSeeFinances())));
  return seen;
}

const root = createRoot();
const openApp = () => renderHook(() => useAppEvents(root, root.get(), true));

beforeEach(async () => {
  backend.faults.reset();
  clearAllAuthCaches();
  await signInApp(backend, 'office');
  await bootAuthGate(root);
  openApp();
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
});

test('the office that returns to the app sees the finances all the time, also on a dead signal', async () => {
  const seen = watchFinances();
  returnToApp();
  await vi.waitFor(() => expect(seen).toEqual([true]));

  backend.faults.reset();
  backend.faults.next(members, { status: 500 }, { times: Infinity });
  returnToApp();
  await vi.waitFor(() => expect(backend.faults.requests(members)[0]?.status).toBe(500));
  await pause(100);
  expect(canSeeFinances()).toBe(true);
});

test.each(['the phone reports', 'the phone does not notice'])(
  'the office that opened the app without a signal sees the finances once there is one, which %s',
  async (notice) => {
    cleanup();
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    onTestFinished(() => void vi.useRealTimers());
    const outage = backend.faults.next(members, { status: 500 }, { times: Infinity });
    await bootAuthGate(root);
    openApp();
    expect(canSeeFinances()).toBe(false);

    outage.release();
    if (notice === 'the phone reports') {
      const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
      window.dispatchEvent(new Event('offline'));
      isOnline.mockRestore();
      window.dispatchEvent(new Event('online'));
    } else {
      vi.advanceTimersByTime(60_000);
    }
    await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
  },
);

test('who was deactivated meanwhile hears of it on the return to the app', async () => {
  const setActive = (isActive: boolean) =>
    backend.regions.AU.db.query('update business_members set is_active = $1 where user_id = $2', [
      isActive,
      people.office.id,
    ]);
  await setActive(false);
  onTestFinished(async () => {
    vi.useRealTimers();
    await setActive(true);
  });
  vi.setSystemTime(Date.now() + 11_000); // until then, the role from the start would serve
  const seen = watchFinances();
  returnToApp();
  await vi.waitFor(() => expect(seen).toEqual([false]));
  await vi.waitFor(() => expect(getCachedRole()).toBe('deactivated'));
});

test('the office that signs in sees no finances until its rights are read', async () => {
  clearAllAuthCaches();
  backend.faults.reset();
  const held = backend.faults.next(members, 'stall', { nth: 2 }); // the first request is for the role
  await signInApp(backend, 'office');
  await vi.waitFor(() => expect(getCachedRole()).toBe('office'));
  expect(canSeeFinances()).toBe(false);
  held.release();
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
});

test('the office sees the finances while its session is renewed', async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + 11_000); // until then, the rights from the start would serve
  const seen = watchFinances();
  await getClient().auth.refreshSession();
  await vi.waitFor(() => expect(seen.length).toBeGreaterThan(0));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
  expect(seen).toEqual([true]);
});

test('who allows notices in the phone’s settings gets them from the return to the app on', async () => {
  cleanup();
  Object.assign(phone, { permission: 'refused for good', token: 'ExponentPushToken[new]' });
  onTestFinished(phone.reset);
  const wantsSettings = vi.fn(async () => true);
  onTestFinished(__registerDialogHost(wantsSettings));
  const opened = vi.spyOn(links, 'openSettings').mockResolvedValue();
  await storage.remove('push_permission_asked_at');
  const saved = { path: '/rest/v1/profiles', method: 'PATCH' };
  backend.faults.reset();
  openApp();
  await vi.waitFor(() => expect(opened).toHaveBeenCalledOnce());
  returnToApp();
  await pause(100);
  expect(backend.faults.requests(saved)).toEqual([]);

  phone.permission = 'granted';
  returnToApp();
  await vi.waitFor(() => expect(backend.faults.requests(saved)).toHaveLength(1));
  expect(wantsSettings).toHaveBeenCalledOnce();
});
