import 'fake-indexeddb/auto';
import { renderHook } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { subscribeMemberPermissions } from '@/core/identity';
import { canSeeFinances } from '@/core/permissions';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { useAppEvents } from './appEvents';
import { bootAuthGate } from './boot';
import { connectReplay } from './replaySteps';
import { createRoot } from './root';

const backend = freshBackend();
connectReplay();

test('the office that returns to the app sees the finances all the time, or once there is a network', async () => {
  await signInApp(backend, 'office');
  const root = createRoot();
  await bootAuthGate(root);
  renderHook(() => useAppEvents(root, root.get(), true));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));

  const seen: boolean[] = [];
  onTestFinished(subscribeMemberPermissions(() => seen.push(canSeeFinances())));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(seen).toEqual([true]));

  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const members = { path: /business_members/ };
  backend.faults.reset();
  const outage = backend.faults.next(members, { status: 500 }, { times: Infinity });
  window.dispatchEvent(new Event('offline'));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(false));

  outage.release();
  isOnline.mockRestore();
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
});
