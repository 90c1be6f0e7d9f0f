import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { auth as spanish } from '@/i18n/catalog/es/auth';
import { setLanguage } from '@/i18n/language';
import { lookUpIn } from '@/i18n/messages';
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

test('a mailed link is answered in the language that was chosen on the phone', async () => {
  await setLanguage('es');
  lookUpIn('en'); // as the app starts
  onTestFinished(() => setLanguage('en'));
  window.location.hash = '#error=access_denied';
  const shown = vi.fn();
  onTestFinished(__registerToastHost(shown));
  render(<App />);
  await vi.waitFor(() => expect(shown).toHaveBeenCalled());
  expect(shown.mock.calls[0]![0].message).toBe(spanish.linkExpired);
});
