import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { clearAllAuthCaches, setCachedTzid } from '@/core/identity';
import { LockTimeSheet } from './LockTimeSheet';

afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

/** The sheet, open for a job on the day when New York skips the hour from two to three. */
function open(props: Partial<ComponentProps<typeof LockTimeSheet>> = {}) {
  setCachedTzid('America/New_York');
  const onSubmit = vi.fn<(time: string | null) => Promise<boolean>>().mockResolvedValue(true);
  const onClose = vi.fn();
  const job = { jobName: 'Ada Fern', date: '2025-03-09', locked: false };
  const sheet = (more: typeof props = {}) => (
    <LockTimeSheet visible {...job} onSubmit={onSubmit} onClose={onClose} {...props} {...more} />
  );
  const { rerender } = render(sheet());
  return { onSubmit, onClose, change: (more: typeof props) => rerender(sheet(more)) };
}
const field = () => screen.getByTestId<HTMLInputElement>('lock-time-input');
const type = (value: string) => fireEvent.change(field(), { target: { value } });
const press = (id: string) => fireEvent.click(screen.getByTestId(id));

test.each([
  ['', /^Enter a valid time/],
  ['2:30', /^This clock time does not exist on that date/],
])('"%s" is not saved, and typing takes the complaint away', (text, complaint) => {
  const { onSubmit } = open();
  type(text);
  press('lock-save');
  expect(screen.getByRole('alert').textContent).toMatch(complaint);
  type('3');
  expect(screen.queryByRole('alert')).toBeNull();
  expect(onSubmit).not.toHaveBeenCalled();
});

test('what was typed is saved once, even if the run is timed anew meanwhile', async () => {
  const { onSubmit, onClose, change } = open({ initialTime: '09:10', locked: true });
  type('2:30 pm');
  change({ initialTime: '09:25' });
  let finish = (_isSaved: boolean) => {};
  onSubmit.mockReturnValue(new Promise((resolve) => (finish = resolve)));
  for (const id of ['lock-save', 'lock-save', 'lock-clear', 'lock-cancel']) press(id);
  fireEvent.keyDown(document.body, { key: 'Escape' });
  expect(onSubmit.mock.calls).toEqual([['14:30']]);
  expect(onClose).not.toHaveBeenCalled();

  finish(false);
  await waitFor(() => expect(field().readOnly).toBe(false));
  expect(field().value).toBe('2:30 pm');
  expect(onClose).not.toHaveBeenCalled();

  change({ visible: false });
  change({ visible: true, initialTime: '09:25' });
  expect(field().value).toBe('09:25');
});

test('a locked job is set free, whatever stands in the field', async () => {
  const { onSubmit, onClose } = open({ initialTime: '07:30', locked: true });
  type('soon');
  press('lock-clear');
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith(null);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});
