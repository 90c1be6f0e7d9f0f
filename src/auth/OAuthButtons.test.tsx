import 'fake-indexeddb/auto';
import { render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import '../../tests/support/screens.ts';
import { isOff, press } from '../../tests/support/taps.ts';
import { initRegionalClient } from '@/core/backend/client';
import { externalPage } from '@/platform/externalPage';
import { storage } from '@/platform/storage';
import { OAuthButtons } from './OAuthButtons';

freshBackend();

test('whose phone can store nothing reads that it is full', async () => {
  await initRegionalClient();
  vi.spyOn(externalPage, 'open').mockImplementation(async (url) => {
    const page = new URL(url.replace('/authorize', '/callback'));
    page.searchParams.set('email', people.owner.email);
    const answer = await fetch(page, { redirect: 'manual' });
    return { type: 'success', url: answer.headers.get('location')! };
  });
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('disk full'));
  render(<OAuthButtons />);
  press('Continue with Google');
  await screen.findByText(/^This device has no room/);
});

test('the window opens at the tap, as Safari refuses one that opens after a wait', async () => {
  vi.spyOn(externalPage, 'open').mockResolvedValue({ type: 'dismiss' });
  const openWindow = vi.spyOn(externalPage, 'prepare').mockReturnValue();
  render(<OAuthButtons />);
  press('Continue with Apple');
  expect(openWindow).toHaveBeenCalledOnce();
  await waitFor(() => expect(isOff('Continue with Apple')).toBe(false));
});
