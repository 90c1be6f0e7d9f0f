import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { fetchSupportThread } from './supportData';
import { useSupportThread } from './useSupportThread';

vi.mock('./supportData', () => ({
  fetchSupportThread: vi.fn(async () => ({ conversation: { status: 'answered' }, messages: [] })),
}));
const loads = () => vi.mocked(fetchSupportThread).mock.calls.length;

test('only while it is open and in the foreground, the conversation is loaded every 15 seconds', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const pass = (ms: number) => act(async () => void vi.advanceTimersByTime(ms));
  const visibility = vi.spyOn(document, 'visibilityState', 'get');
  const show = (state: DocumentVisibilityState) =>
    act(async () => {
      visibility.mockReturnValue(state);
      document.dispatchEvent(new Event('visibilitychange'));
    });
  vi.spyOn(storage, 'get').mockResolvedValue(null);
  vi.spyOn(storage, 'set').mockResolvedValue();
  setCachedUserId('cora');
  setCachedBusinessId('olive');
  const onRead = vi.fn();
  const { result, rerender } = renderHook((isOpen) => useSupportThread(isOpen, onRead), {
    initialProps: false,
  });
  await pass(15_000);
  expect(loads()).toBe(0);

  await act(async () => rerender(true));
  expect(result.current).toMatchObject({ loaded: true, status: 'answered' });
  await pass(15_000);
  expect([loads(), onRead.mock.calls.length]).toEqual([2, 2]);

  await show('hidden');
  await pass(30_000);
  expect(loads()).toBe(2);
  await show('visible');
  expect(loads()).toBe(3);

  setCachedUserId('omar');
  rerender(true);
  expect(result.current).toMatchObject({ loaded: false, status: null });
  await act(async () => rerender(false));
  await pass(30_000);
  expect(loads()).toBe(3);
});
