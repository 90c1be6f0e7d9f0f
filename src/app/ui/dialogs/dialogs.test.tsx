import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { logger } from '@/core/logging/logger';
import { setLanguage } from '@/i18n/language';
import { leaveField } from '@/platform/keyboard';
import { press } from '../../../../tests/support/taps.ts';
import { DialogProvider } from './DialogProvider';
import {
  alertDialog,
  chooseDialog,
  confirmDialog,
  decideDialog,
  isDialogHostReady,
  promptDialog,
  toast,
  toastError,
} from '@/core/dialogs';

vi.mock('@/platform/keyboard', async (original) => ({
  ...(await original<object>()),
  leaveField: vi.fn(),
}));
const keyboard = vi.hoisted(() => ({ overlap: 0, remeasure: () => {} }));
vi.mock('@/app/ui/useKeyboardOverlap', () => ({ useKeyboardOverlap: () => keyboard }));
const reported = vi.spyOn(logger, 'logEvent').mockReturnValue();
afterEach(() => reported.mockClear());

const ask = <Answer,>(question: () => Promise<Answer>) => act(() => ({ answer: question() }));

test('questions come one after another, each with its own answer', async () => {
  render(<DialogProvider>The day's run</DialogProvider>);
  const { answer } = await ask(() =>
    Promise.all([
      confirmDialog({ title: 'One' }),
      confirmDialog({ title: 'Two', confirmText: 'Delete', destructive: true }),
      decideDialog({ title: 'Three' }),
      decideDialog({ title: 'Four', cancelText: 'No' }),
      alertDialog({ title: 'Five', confirmText: 'Got it' }),
    ]),
  );
  expect(screen.queryByText('Two')).toBeNull();
  press('OK');
  await screen.findByRole('dialog', { name: 'Two' });
  press('Delete');
  await screen.findByRole('dialog', { name: 'Three' });
  press('Close');
  await screen.findByRole('dialog', { name: 'Four' });
  press('No');
  await screen.findByRole('dialog', { name: 'Five' });
  press('Got it');
  expect(await answer).toEqual([true, true, null, false, undefined]);
  expect(screen.queryByRole('dialog')).toBeNull();
});

test.each([
  ['choices', () => chooseDialog({ items: [{ label: 'From today' }] })],
  ['a question', () => confirmDialog({ title: 'From today' })],
])("a phone's keyboard leaves when %s would open behind it", async (_what, open) => {
  vi.mocked(leaveField).mockClear();
  render(<DialogProvider>The day's run</DialogProvider>);
  expect(leaveField).not.toHaveBeenCalled();
  await ask<unknown>(open);
  await screen.findByText('From today');
  expect(leaveField).toHaveBeenCalled();
  press('Close');
});

test('a toast appears above an open keyboard', () => {
  keyboard.overlap = 300;
  render(<DialogProvider>The day's run</DialogProvider>);
  act(() => toast('Saved'));
  const place = screen.getByRole('alert').parentElement!.parentElement!;
  expect(getComputedStyle(place).bottom).toBe('316px');
  keyboard.overlap = 0;
});

test('when the host goes, who waits is answered as if the user had left', async () => {
  const { unmount } = render(<DialogProvider>The day's run</DialogProvider>);
  const { answer } = await ask(() =>
    Promise.all([
      confirmDialog({ title: 'Sure?' }),
      chooseDialog({ items: [{ label: 'Today' }] }),
      promptDialog({ title: 'Name' }),
      alertDialog({ title: 'Saved' }),
    ]),
  );
  unmount();
  expect(await answer).toEqual([false, null, null, undefined]);
  expect(isDialogHostReady()).toBe(false);
});

test('offers choices: a disabled one stays, and one that destroys is red whatever its colour', async () => {
  render(<DialogProvider>The day's run</DialogProvider>);
  const items = [
    { label: 'Move', disabled: true },
    { label: 'Skip' },
    { label: 'Skip' },
    { label: 'Delete', destructive: true, color: 'green' },
  ];
  const { answer } = await ask(() => chooseDialog({ title: 'Visit', message: 'Of today', items }));
  expect(screen.getByRole('heading').textContent).toBe('Visit\n\nOf today');
  expect(getComputedStyle(screen.getByText('Delete')).color).toBe('rgba(185, 28, 28, 1.00)');
  press('Move');
  fireEvent.click(screen.getAllByRole('button', { name: 'Skip' })[1]!);
  expect(await answer).toBe(2);

  const { answer: left } = await ask(() => chooseDialog({ items }));
  await act(() => setLanguage('es'));
  screen.getByRole('button', { name: 'Cerrar' });
  press('Cancelar');
  expect(await left).toBeNull();
  await act(() => setLanguage('en'));
});

test('a text may be emptied, which is not leaving', async () => {
  render(<DialogProvider>The day's run</DialogProvider>);
  const question = { title: 'Name', defaultValue: 'North' };
  const { answer } = await ask(() => Promise.all([promptDialog(question), promptDialog(question)]));
  fireEvent.change(screen.getByDisplayValue('North'), { target: { value: '' } });
  press('OK');
  await screen.findByDisplayValue('North');
  press('Cancel');
  expect(await answer).toEqual(['', null]);
});

test('without a host the system asks, and errors are told and reported', async () => {
  const items = [{ label: 'Today' }, { label: 'Tomorrow' }];
  for (const [question, button, expected] of [
    [() => confirmDialog({ title: 'Sure?', confirmText: 'Yes' }), 'Yes', true],
    [() => confirmDialog({ title: 'Sure?' }), 'Cancel', false],
    [() => chooseDialog({ items }), 'Tomorrow', 1],
    [() => chooseDialog({ items }), 'Cancel', null],
    [() => alertDialog({ title: 'Saved' }), 'OK', undefined],
  ] as const) {
    const answer = question();
    press(button);
    expect(await answer).toBe(expected);
  }
  const dismissed = confirmDialog({ title: 'Sure?' });
  screen.getByRole<HTMLDialogElement>('alertdialog').close();
  expect(await dismissed).toBe(false);

  toastError("Couldn't save that visit");
  within(screen.getByRole('alertdialog')).getByText("Couldn't save that visit");
  expect(reported).toHaveBeenCalledOnce();
  press('OK');
});

test('reports dialogs that read like an error, and no others', async () => {
  render(<DialogProvider>The day's run</DialogProvider>);
  const { answer } = await ask(() =>
    Promise.all([alertDialog({ title: 'Day done' }), alertDialog({ title: 'Payment failed' })]),
  );
  press('OK');
  await screen.findByText('Payment failed');
  press('OK');
  await answer;
  expect(reported.mock.calls).toEqual([
    ['user_visible_error', expect.objectContaining({ surface: 'dialog', message: 'Payment failed' })],
  ]);
});

test('a toast takes the place of the last one, for its own full time', () => {
  vi.useFakeTimers();
  render(<DialogProvider>The day's run</DialogProvider>);
  const shown = () => screen.queryByRole('alert')?.textContent;
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

  act(() => toast('Saved'));
  pass(2000);
  act(() => toast('Sent', { variant: 'success' }));
  pass(3400);
  expect(shown()).toBe('Sent');
  pass(500);
  expect(shown()).toBeUndefined();

  act(() => toast('', { variant: 'error' }));
  expect(shown()).toBeUndefined();
  expect(reported).not.toHaveBeenCalled();
  vi.useRealTimers();
});

test('what is told while the phone is in a pocket waits until somebody looks', () => {
  vi.useFakeTimers();
  const seen = vi.spyOn(document, 'visibilityState', 'get');
  const turn = (state: DocumentVisibilityState) =>
    act(() => {
      seen.mockReturnValue(state);
      document.dispatchEvent(new Event('visibilitychange'));
    });
  render(<DialogProvider>The day's run</DialogProvider>);
  turn('hidden');
  act(() => toastError("Peter's Done was refused"));
  act(() => toast('Sent'));
  act(() => void vi.advanceTimersByTime(60_000));
  turn('visible');
  expect(screen.getByRole('alert').textContent).toBe("Peter's Done was refused\n\nSent");
  seen.mockRestore();
  vi.useRealTimers();
});
