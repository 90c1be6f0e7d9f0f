import { act, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { beforeEach, expect, test, vi } from 'vitest';
import { kickSessionRecovery } from '@/core/backend/requests';
import { getClient } from '@/core/backend/state';
import { setCachedUserId } from '@/core/identity';
import { authEvents, resumeEvents } from '@/core/session';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { connectReplay } from '@/root/replaySteps';
import { SessionHealthBanner, useAppResume } from './resume';

const backend = freshBackend();
connectReplay();

function SignedIn({ gate = 'allowed' }: { gate?: 'allowed' | 'signedOut' }) {
  useAppResume(gate);
  return (
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <SessionHealthBanner />
    </SafeAreaProvider>
  );
}

const banner = () => screen.queryByText(/Reconnecting/);

beforeEach(async () => {
  await signInApp(backend, 'owner');
  setCachedUserId(people.owner.id);
  return () => vi.restoreAllMocks();
});

test('a dead session is ended once, and not while there is no network to tell', async () => {
  const signOut = vi.spyOn(getClient().auth, 'signOut').mockResolvedValue({ error: null });
  vi.spyOn(console, 'warn').mockReturnValue();
  render(<SignedIn />);
  const report = () => act(async () => authEvents._emit());

  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  await report();
  expect(signOut).not.toHaveBeenCalled();

  isOnline.mockReturnValue(true);
  await report();
  await report();
  expect(signOut).toHaveBeenCalledExactlyOnceWith({ scope: 'local' });
});

test('a session that can’t be checked lets the user go on, and is looked after in the foreground alone', async () => {
  vi.spyOn(getClient().auth, 'getSession').mockRejectedValue(new TypeError('Failed to fetch'));
  const reload = vi.fn();
  resumeEvents.subscribe(reload);
  render(<SignedIn />);
  await screen.findByText(/Reconnecting/);
  expect(reload).toHaveBeenCalledOnce();

  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  expect(banner()).toBeNull();
  act(kickSessionRecovery); // a request was refused in the background
  expect(banner()).toBeNull();

  visibility.mockReturnValue('visible');
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
  await screen.findByText(/Reconnecting/);
});

test('a check that outlasts a sign-out does not end the session that comes next', async () => {
  const { auth } = getClient();
  const signOut = vi.spyOn(auth, 'signOut').mockResolvedValue({ error: null });
  let fail = () => {};
  vi.spyOn(auth, 'getSession').mockReturnValue(
    new Promise((_resolve, reject) => (fail = () => reject(new TypeError('Failed to fetch')))),
  );
  const { rerender } = render(<SignedIn />);
  setCachedUserId(null);
  rerender(<SignedIn gate="signedOut" />);
  await act(async () => fail());
  expect(signOut).not.toHaveBeenCalled();
});
