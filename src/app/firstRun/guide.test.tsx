import { act, render, renderHook, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { watchKeyboard } from '@/platform/keyboard';
import { storage } from '@/platform/storage';
import { firstRunKey, GUIDE_KEY_PART, saveFirstJobProgress } from './firstRun';
import { FormGuideCard, useFirstJobGuide } from './guide';

vi.mock('@/platform/keyboard', () => ({ watchKeyboard: vi.fn(() => vi.fn()) }));

const open = (userId: string | null, start?: boolean) =>
  renderHook((props) => useFirstJobGuide(props.userId, props.start), { initialProps: { userId, start } });

const stored = async (userId: string) =>
  JSON.parse((await storage.get(firstRunKey(userId, GUIDE_KEY_PART)))!);

test('leads from the first client to the sent invoice, and goes on there after a restart', async () => {
  const { result, rerender, unmount } = open('olive', true);
  await waitFor(() => expect(result.current.guiding).toBe(true));
  // The home screen then clears `start`.
  rerender({ userId: 'olive', start: undefined });
  act(() => result.current.clientAdded('ada'));
  expect(result.current.progress).toEqual({ stage: 'job', clientId: 'ada' });
  act(() => result.current.booked('2025-03-03', 'job 1'));
  act(() => result.current.jobCompleted());
  act(() => result.current.invoiceReviewed());
  const sending = { stage: 'send', date: '2025-03-03', jobId: 'job 1' };
  await waitFor(async () => expect(await stored('olive')).toEqual(sending));
  unmount();

  const next = open('olive');
  expect(next.result.current.ready).toBe(false);
  await waitFor(() => expect(next.result.current).toMatchObject({ active: true, progress: sending }));
  act(() => next.result.current.invoiceSent());
  act(() => next.result.current.skip());
  expect(next.result.current).toMatchObject({ ready: true, active: false });
  await waitFor(async () => expect(await stored('olive')).toEqual({ stage: 'off' }));
});

test('what the phone had stored comes too late after a step, and for another user', async () => {
  await saveFirstJobProgress('nora', { stage: 'send' });
  const late = Promise.withResolvers<string>();
  vi.spyOn(storage, 'get').mockReturnValueOnce(late.promise);
  const { result, rerender } = open('olive');
  act(() => result.current.booked('2025-03-03'));
  await act(async () => late.resolve('{"stage":"client"}'));
  expect(result.current.progress).toEqual({ stage: 'booked', date: '2025-03-03' });

  rerender({ userId: 'nora', start: undefined });
  expect(result.current.active).toBe(false);
  await waitFor(() => expect(result.current.progress).toEqual({ stage: 'send' }));
});

test('above a form, the guide leaves its place to the field in use while the keyboard is open', () => {
  render(<FormGuideCard title="Put a job on the run sheet" body="" onSkip={vi.fn()} />);
  const [keyboard] = vi.mocked(watchKeyboard).mock.calls[0]!;
  act(() => keyboard({ phase: 'shown', top: 500 }));
  expect(screen.queryByText('Put a job on the run sheet')).toBeNull();
  act(() => keyboard({ phase: 'hidden' }));
  act(() => keyboard({ phase: 'moved', top: 800 }));
  screen.getByText('Put a job on the run sheet');
});
