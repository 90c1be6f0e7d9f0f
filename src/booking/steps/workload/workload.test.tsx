import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Colors } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import * as reads from '@/scheduling/quickAddWorkload';
import { useQuickAddWorkload } from './useQuickAddWorkload';
import { workloadMarks } from './workloadMarks';

const EMPTY: reads.QuickAddWorkload = { jobsByDate: {}, capacity: {}, inactiveDows: new Set() };

test('days are marked by how full they are, and a day off is closed unless it holds work', () => {
  const home = { lat: -33.9, lng: 151.2 };
  const job = (duration_minutes: number) => [{ id: 'job', duration_minutes, ...home } as reads.WorkloadJob];
  const jobsByDate = {
    '2025-03-09': job(30),
    '2025-03-10': job(220),
    '2025-03-11': job(220),
    '2025-04-02': job(390),
  };
  const workload = { jobsByDate, capacity: { 2: 200 }, inactiveDows: new Set([0]) };
  expect(workloadMarks(workload, '2025-03', home, 'sam')).toEqual({
    '2025-03-02': { disabled: true },
    '2025-03-09': { dotColor: Colors.success },
    '2025-03-10': { dotColor: Colors.warning },
    '2025-03-11': { dotColor: Colors.danger },
    '2025-03-16': { disabled: true },
    '2025-03-23': { disabled: true },
    '2025-03-30': { disabled: true },
    '2025-04-02': { dotColor: Colors.danger },
  });
});

describe('loading', () => {
  const read = vi.fn<typeof reads.fetchQuickAddWorkload>();
  const after = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const load = (businessId: string | null = 'sam') =>
    renderHook((day) => useQuickAddWorkload(businessId, day, day), { initialProps: '2025-03-03' });

  beforeEach(() => {
    vi.useFakeTimers();
    read.mockReset().mockRejectedValue(new Error('No signal'));
    vi.spyOn(reads, 'fetchQuickAddWorkload').mockImplementation(read);
  });
  afterEach(() => {
    cleanup();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  test('fails at the third try, and can be tried anew', async () => {
    const log = vi.spyOn(logger, 'logEvent').mockReturnValue();
    const { result } = load();
    await after(2099);
    expect([read.mock.calls.length, result.current.loading]).toEqual([2, true]);
    await after(1);
    expect([read.mock.calls.length, result.current.error]).toEqual([3, true]);
    expect(log.mock.calls).toEqual([['quickadd_workload_failed', { reason: 'No signal' }]]);

    read.mockResolvedValue(EMPTY);
    await act(async () => result.current.retry());
    expect(result.current).toMatchObject({ data: EMPTY, ready: true, error: false });
  });

  test('days that were left are neither tried again nor taken for the new ones', async () => {
    const { result, rerender } = load();
    await after(100);
    const late = Promise.withResolvers<reads.QuickAddWorkload>();
    read.mockReturnValueOnce(late.promise).mockResolvedValueOnce(EMPTY);
    rerender('2025-03-10');
    rerender('2025-03-17');
    await after(0);
    late.resolve({ ...EMPTY, capacity: { 1: 60 } });
    await after(5000);
    expect(read).toHaveBeenCalledTimes(3);
    expect([result.current.ready, result.current.data]).toEqual([true, EMPTY]);
  });

  test('fails at once without a business', () => {
    expect(load(null).result.current).toMatchObject({ error: true, loading: false });
    expect(read).not.toHaveBeenCalled();
  });
});
