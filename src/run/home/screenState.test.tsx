import { act, cleanup, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { resumeEvents } from '@/core/session';
import { aHomeJob } from '../../../tests/support/homeJobs.ts';
import { useRefetchOnAppWake } from '@/app/appWake';
import { useHomeModals } from './homeModals';
import { useHomeToasts } from './homeToasts';
import { useInvoiceFlow } from './invoiceFlow';
import { HomeToastLayer } from './ui/HomeToastLayer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

test('the booking wizard opens alone, and without what an earlier opening left', () => {
  const { result } = renderHook(useHomeModals);
  const { setSelectedJobForEdit, setEditModalVisible, setMapJob, openReschedule, openQuickAdd } =
    result.current;
  const job = aHomeJob();
  act(() => {
    openQuickAdd({ id: 'note' });
    setSelectedJobForEdit(job);
    setEditModalVisible(true);
    setMapJob(job);
    openReschedule(job);
  });
  expect(result.current).toMatchObject({
    quickAddVisible: true,
    editModalVisible: false,
    mapJob: null,
    bushData: null,
    jobToReschedule: job,
    selectedJobForEdit: job,
  });

  act(() => openQuickAdd());
  expect(result.current).toMatchObject({ jobToReschedule: null, selectedJobForEdit: null, openQuickAdd });
});

test('a sent invoice is logged for its job, closes the wizard and reloads the day that is shown then', () => {
  const log = vi.spyOn(logger, 'logEvent').mockReturnValue();
  const [reloadMonday, reloadTuesday, job] = [vi.fn(), vi.fn(), aHomeJob()];
  const { result, rerender } = renderHook(useInvoiceFlow, { initialProps: reloadMonday });
  const { prepareInvoice, onInvoiceSent } = result.current;
  act(() => prepareInvoice(job));
  expect(result.current).toMatchObject({ visible: true, jobForModal: job, modeForModal: 'send' });

  rerender(reloadTuesday);
  act(onInvoiceSent);
  expect(log).toHaveBeenCalledWith('invoice_sent', { jobId: job.id });
  expect(result.current).toMatchObject({ visible: false, jobForModal: null, modeForModal: null });
  expect([reloadMonday.mock.calls.length, reloadTuesday.mock.calls.length]).toEqual([0, 1]);
});

test('a second toast takes the place of the first, and gets its full time', () => {
  const { result } = renderHook(useHomeToasts);
  act(() => result.current.showToast('Job Complete'));
  wait(2000);
  act(() => result.current.showToast('Run reordered'));
  wait(2599);
  render(<HomeToastLayer toasts={result.current} />);
  expect(screen.getByRole('alert').textContent).toBe('Run reordered');
  wait(1);
  expect(result.current.toastMessage).toBeNull();
});

test('a goal is celebrated once, and the next day’s again', () => {
  const { result } = renderHook(useHomeToasts);
  const start = vi.fn();
  result.current.confettiRef.current = { start };
  for (const [key, isShown] of [
    ['monday', true],
    ['monday', false],
    ['tuesday', true],
  ] as const) {
    act(() => result.current.triggerConfetti(key));
    wait(4999);
    expect(result.current.showConfetti).toBe(isShown);
    wait(1);
    expect(result.current.showConfetti).toBe(false);
  }
  expect(start).toHaveBeenCalledTimes(2);
});

test.each([
  [10_000, 1],
  [60_000, 0],
])('a screen that appears %d ms after a wake catches up %d times, and follows the next wake', (ms, times) => {
  resumeEvents._emit();
  wait(ms);
  const [first, latest] = [vi.fn(), vi.fn()];
  const { rerender, unmount } = renderHook(useRefetchOnAppWake, { initialProps: first });
  wait(2000);
  rerender(latest);
  resumeEvents._emit();
  unmount();
  resumeEvents._emit();
  expect(first).toHaveBeenCalledTimes(times);
  expect(latest).toHaveBeenCalledOnce();
});
