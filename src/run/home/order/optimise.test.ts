import { expect, onTestFinished, test, vi } from 'vitest';
import { __registerDialogHost, __registerToastHost, type ToastHost } from '@/core/dialogs';
import type { OptimizeRouteResult } from '@/scheduling/optimiser/types';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { reportOptimised } from './optimise';

const lock = { lockId: 'omar', lockTime: '14:30' };
const changed = { ok: true, changed: true };

test.each<[Partial<OptimizeRouteResult>, RegExp]>([
  [{ ok: true }, /^info: No shorter route.*\nreload$/],
  [changed, /^reload$/],
  [{ ...changed, roadTimes: true }, /^info: Optimised with road times.*\nreload$/],
  [{ ...changed, roadTimes: true, overdue: lock }, /^info: .*Omar.*\nreload$/],
  [{ ...changed, tooTight: lock }, /^error: .*Omar.*\nreload$/],
  [{ reason: 'lock_too_tight', ...lock }, /^error: .*Omar.*$/],
  [{ reason: 'locks_changed' }, /^info: A locked time changed.*\nreload$/],
  [{ reason: 'road_times_capped' }, /^info: This month's road-time allowance.*$/],
  // Omar's pending job is locked.
  [{ reason: 'no_jobs' }, /^info: No shorter route.*$/],
  [{ reason: 'no_home' }, /^Add your home.*\nsettings$/],
  [{ reason: 'rpc_error' }, /^error: Couldn't optimise.*$/],
])('%j', async (result, expected) => {
  const told = vi.fn<(what?: string) => void>();
  onTestFinished(__registerToastHost(({ variant, message }) => told(`${variant}: ${message}`)));
  onTestFinished(
    __registerDialogHost(async ({ message }) => {
      told(message);
      return true;
    }),
  );
  await reportOptimised(
    { ok: false, changed: false, ...result },
    [aHomeJob({ id: 'omar', clientName: 'Omar' })],
    {
      reload: async () => told('reload'),
      openSettings: () => told('settings'),
    },
  );
  expect(told.mock.calls.join('\n')).toMatch(expected);
});

test('a notice about several locks stays long enough to be read', async () => {
  const shown = vi.fn<ToastHost>();
  onTestFinished(__registerToastHost(shown));
  await reportOptimised({ ...changed, tooTight: lock, overdue: lock }, [], {
    reload: async () => {},
    openSettings: () => {},
  });
  expect(shown.mock.lastCall?.[0].duration).toBeGreaterThan(8000);
});
