import { act, renderHook } from '@testing-library/react';
import { Temporal } from 'temporal-polyfill';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useCurrentDay } from './useCurrentDay';

test('a window that stays open at midnight turns to the new day', () => {
  vi.useFakeTimers({ now: Date.parse('2025-04-07T23:59:30Z') });
  onTestFinished(() => void vi.useRealTimers());
  const { result } = renderHook(() => useCurrentDay(() => Temporal.Now.plainDateISO('UTC').toString()));
  expect(result.current).toBe('2025-04-07');
  act(() => void vi.advanceTimersByTime(60_000));
  expect(result.current).toBe('2025-04-08');
});
