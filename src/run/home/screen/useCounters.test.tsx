import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import type { HomeJob } from '../types';
import { useNeedsYouRecount } from './useCounters';

const { refresh } = vi.hoisted(() => ({ refresh: vi.fn() }));
vi.mock('@/app/attention/needsYou', () => ({ useNeedsYou: () => ({ refreshIfStale: refresh }) }));

test('the bell counts once for a Done: when the backend has it', () => {
  const open = aHomeJob({ updated_at: '2025-04-07T06:00:00Z' });
  const tapped: HomeJob = { ...open, status: 'completed' };
  const written = { ...tapped, updated_at: '2025-04-07T09:00:00Z' };
  const { rerender } = renderHook(
    (job: HomeJob) => useNeedsYouRecount({ rawJobs: [job], pastPendingJobs: [], owedCount: 0 }),
    { initialProps: open },
  );
  refresh.mockClear();

  rerender(tapped);
  expect(refresh).not.toHaveBeenCalled();
  rerender(written);
  rerender({ ...written }); // the load that follows
  expect(refresh).toHaveBeenCalledOnce();
});
