import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { watchKeyboard } from '@/platform/keyboard';
import { ModalTopOffset } from '@/platform/layers/modalTopOffset';
import { useKeyboardOverlap } from './useKeyboardOverlap';

vi.mock('@/platform/keyboard', () => ({ watchKeyboard: vi.fn(() => vi.fn()) }));

test('follows the keyboard and the view until they rest, and forgets a keyboard that has gone', () => {
  vi.useFakeTimers();
  let height = 0;
  const view = { measureInWindow: (tell: (...box: number[]) => void) => tell(0, 100, 390, height) };
  const place = { current: view as never };
  const { result, unmount } = renderHook(() => useKeyboardOverlap(place));
  const [keyboard] = vi.mocked(watchKeyboard).mock.calls[0]!;
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

  act(() => keyboard({ phase: 'shown', top: 500 }));
  height = 600;
  pass(50);
  expect(result.current.overlap).toBe(200);
  height = 450;
  pass(600);
  expect(result.current.overlap).toBe(50);

  act(() => keyboard({ phase: 'hidden' }));
  expect(result.current.overlap).toBe(0);
  act(() => result.current.remeasure());
  pass(1000);
  expect(result.current.overlap).toBe(0);

  act(() => keyboard({ phase: 'shown', top: 500 }));
  pass(50);
  act(() => keyboard({ phase: 'moved', top: NaN }));
  pass(1000);
  expect(result.current.overlap).toBe(0);

  act(() => keyboard({ phase: 'shown', top: 500 }));
  unmount();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test('counts the room that a sheet leaves above itself', () => {
  vi.useFakeTimers();
  vi.mocked(watchKeyboard).mockClear();
  const view = { measureInWindow: (tell: (...box: number[]) => void) => tell(0, 100, 390, 600) };
  const place = { current: view as never };
  const { result } = renderHook(() => useKeyboardOverlap(place), {
    wrapper: ({ children }) => <ModalTopOffset value={{ current: 60 }}>{children}</ModalTopOffset>,
  });
  act(() => vi.mocked(watchKeyboard).mock.calls[0]![0]({ phase: 'shown', top: 500 }));
  act(() => void vi.advanceTimersByTime(50));
  expect(result.current.overlap).toBe(260);
  vi.useRealTimers();
});
