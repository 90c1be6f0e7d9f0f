import { cleanup, createEvent, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedRole } from '@/core/identity';
import { aHomeJob } from '../../../../tests/support/homeJobs';
import { press as pressButton } from '../../../../tests/support/taps';
import type { ReorderJob } from './reorderDraft';
import { ReorderSlotsModal } from './ReorderSlotsModal';

type Props = ComponentProps<typeof ReorderSlotsModal<ReorderJob>>;

beforeEach(() => setCachedRole('admin'));
afterEach(cleanup);

const locked = (id: string, time: string) => aHomeJob({ id, fixed_start_time: `${time}:00` });
const free = (id: string, start = '08:00') => ({
  ...aHomeJob({ id }),
  calculated_window: `~ ${start} - --:--`,
});

function open(jobs: ReorderJob[], props: Partial<Props> = {}) {
  const onConfirm = vi.fn<Props['onConfirm']>();
  const modal = (more?: Partial<Props>) => (
    <ReorderSlotsModal
      visible
      canLock
      jobs={jobs}
      isOffline={false}
      onClose={() => {}}
      onConfirm={onConfirm}
      {...props}
      {...more}
    />
  );
  const { rerender } = render(modal());
  return {
    change: (more: Partial<Props>) => rerender(modal(more)),
    /** Presses Save. Returns the new order and locks, or undefined while Save is disabled. */
    save: () => {
      onConfirm.mockClear();
      press('reorder-save');
      const [rows, locks] = onConfirm.mock.lastCall ?? [];
      return (
        rows && {
          order: rows.map(({ id }) => id).join(''),
          locks: locks?.map(({ job, time }) => [job.id, time]),
        }
      );
    },
  };
}

const press = (id: string) => fireEvent.click(screen.getByTestId(id));
const shownOrder = () =>
  screen
    .getAllByTestId(/^reorder-drag-/)
    .map((handle) => handle.dataset.testid?.at(-1))
    .join('');

/** The test DOM measures nothing, so each row counts as 80 points high. */
function drag(id: string, places: number): void {
  const handle = screen.getByTestId(`reorder-drag-${id}`);
  const steps = [
    ['mouseDown', 0],
    ['mouseMove', places],
    ['mouseUp', places],
  ] as const;
  for (const [step, by] of steps) {
    const event = createEvent[step](handle, { buttons: step === 'mouseUp' ? 0 : 1 });
    fireEvent(handle, Object.defineProperty(event, 'pageY', { value: 400 + 80 * by }));
  }
}

async function setLock(id: string, time: string | null): Promise<void> {
  press(`reorder-lock-${id}`);
  if (time) fireEvent.change(screen.getByTestId('lock-time-input'), { target: { value: time } });
  press(time ? 'lock-save' : 'lock-clear');
  await waitFor(() => expect(screen.queryByTestId('lock-save')).toBeNull());
}

test('only a changed order can be saved; a reload leaves it alone, and each opening begins anew', () => {
  const { save, change } = open([free('a'), free('b'), free('c')]);
  expect(save()).toBeUndefined();
  drag('c', -2);
  expect(save()).toEqual({ order: 'cab', locks: [] });
  drag('c', 2);
  expect(save()).toBeUndefined();

  drag('a', 1);
  const jobs = [free('a'), free('b')];
  change({ jobs });
  expect(shownOrder()).toBe('bac');
  change({ jobs, visible: false });
  change({ jobs });
  expect(shownOrder()).toBe('ab');
});

test('who can’t drag moves a row by a place, as far as there is one', async () => {
  const { save } = open([free('a'), free('b'), free('c')]);
  const actionsOf = (id: string) => fireEvent.contextMenu(screen.getByTestId(`reorder-drag-${id}`));
  actionsOf('a');
  expect(screen.queryByRole('button', { name: 'Move up' })).toBeNull();
  pressButton('Move down');
  await waitFor(() => expect(shownOrder()).toBe('bac'));
  actionsOf('c');
  expect(screen.queryByRole('button', { name: 'Move down' })).toBeNull();
  pressButton('Move up');
  await waitFor(() => expect(save()).toEqual({ order: 'bca', locks: [] }));
});

test('a job that is locked goes where its time falls, and the others are timed around it', async () => {
  const retime = vi.fn((rows: readonly ReorderJob[]) => [...rows]);
  const { save } = open(
    [locked('a', '09:00'), free('b', '09:30'), free('c', '10:30'), locked('d', '12:00'), free('e')],
    { retime },
  );
  await setLock('e', '10:00');
  expect(retime.mock.lastCall?.[0][2]).toMatchObject({ id: 'e', fixed_start_time: '10:00' });
  await setLock('a', null);
  expect(save()).toEqual({
    order: 'abecd',
    locks: [
      ['a', null],
      ['e', '10:00'],
    ],
  });
});

test('a lock that is taken back is no change', async () => {
  const { save } = open([free('a'), free('b', '11:00')]);
  await setLock('a', '10:00');
  await setLock('a', null);
  expect(save()).toBeUndefined();
});

test("locks out of order are put right at once, and don't drag", () => {
  const toasts = vi.fn();
  onTestFinished(__registerToastHost(({ message }) => toasts(message)));
  const { save } = open([locked('a', '12:00'), free('b'), locked('c', '09:00')]);
  expect(screen.getByTestId('reorder-notice').textContent).toMatch(/^Locked jobs were put/);
  drag('c', 1);
  press('reorder-drag-c');
  expect(toasts).toHaveBeenCalledWith('Locked at its time. Unlock it to move it.');
  expect(save()).toEqual({ order: 'cba', locks: [] });
});

test('offline nothing can be changed or saved', () => {
  const { save, change } = open([free('a'), free('b')]);
  drag('a', 1);
  change({ isOffline: true });
  screen.getByText('Reorder unavailable while offline');
  drag('b', 1);
  expect(shownOrder()).toBe('ba');
  expect(screen.queryByTestId('reorder-lock-a')).toBeNull();
  expect(save()).toBeUndefined();
});
