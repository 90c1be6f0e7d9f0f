import 'fake-indexeddb/auto';
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { canSeeFinances } from '@/core/permissions';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { useAppEvents } from './appEvents';
import { bootAuthGate } from './boot';
import { connectReplay } from './replaySteps';
import { createRoot } from './root';

const backend = freshBackend();
connectReplay();

test('the office that opened the app without a network sees the finances once there is one', async () => {
  await signInApp(backend, 'office');
  const root = createRoot();
  await bootAuthGate(root);
  renderHook(() => useAppEvents(root, root.get(), true));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));

  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const members = { path: /business_members/ };
  backend.faults.reset();
  const outage = backend.faults.next(members, { status: 500 }, { times: Infinity });
  window.dispatchEvent(new Event('offline'));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(backend.faults.requests(members)[0]?.status).toBe(500));
  expect(canSeeFinances()).toBe(false);

  outage.release();
  isOnline.mockRestore();
  window.dispatchEvent(new Event('online'));
  await vi.waitFor(() => expect(canSeeFinances()).toBe(true));
});
