import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { auth as spanish } from '@/i18n/catalog/es/auth';
import { setLanguage } from '@/i18n/language';
import { setLookupLanguage } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { App } from './App';

test('when the phone can’t say where the account lives, one tap tries again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const silent = vi.spyOn(storage, 'get').mockReturnValue(new Promise(() => {}));
  render(<App />);
  expect(screen.getByText('Loading Tavrel...')).toBeTruthy();
  await act(() => vi.advanceTimersByTimeAsync(5000));
  vi.useRealTimers();
  silent.mockRestore();

  expect((await screen.findByRole('alert')).textContent).toContain("couldn't reach your regional server");
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  await screen.findByRole('button', { name: 'LOG IN' });
});

test('a mailed link waits for a tap, in the language that was chosen on the phone', async () => {
  await setLanguage('es');
  setLookupLanguage('en'); // as the app starts
  onTestFinished(() => setLanguage('en'));
  const address = '/reset-password?token_hash=a1&type=recovery';
  window.history.replaceState(null, '', address);
  onTestFinished(() => window.history.replaceState(null, '', '/'));
  const request = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  render(<App />);
  await screen.findByRole('heading', { name: spanish.setNewPassword });
  expect(request).not.toHaveBeenCalledWith(expect.stringContaining('/verify'), expect.anything());

  fireEvent.click(screen.getByRole('button', { name: 'Continuar' }));
  await screen.findByRole('alert', { name: spanish.connectionBody });
  expect(window.location.pathname + window.location.search).toBe(address);
});
