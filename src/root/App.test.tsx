import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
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
