import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { RunHeader } from './RunHeader';

afterEach(cleanup);

function planDay(props: Partial<ComponentProps<typeof RunHeader>>) {
  render(<RunHeader date="2025-02-03" isToday onChangeDate={() => {}} onDatePress={() => {}} {...props} />);
  fireEvent.click(screen.getByTestId('run-plan-day'));
}
const nextFrame = () => act(() => new Promise((resolve) => requestAnimationFrame(resolve)));
const some = () => {};

test.each([
  [
    { onReanchor: some, onGoToToday: some, onOptimize: some },
    [
      '(Bulk rescheduleNo jobs left to move on this day. Use the arrows to go to the day first.)',
      '(Reorder)',
      'Optimise',
      'Start from now',
    ],
  ],
  [
    {
      isToday: false,
      onReanchor: some,
      onGoToToday: some,
      onMoveDay: some,
      onReorder: some,
      onAddWorker: some,
    },
    [
      "Bulk rescheduleMove or swap Mon 3 Feb's jobs",
      'Reorder',
      '(Start from now)',
      'Go to Today',
      'Add Worker to Run',
    ],
  ],
])('what is not offered is hidden or greyed (%#)', async (props, expected) => {
  planDay(props);
  await nextFrame();
  const rows = screen.getAllByTestId(/^run-plan-.*outline$/).map((row) => {
    const text = row.lastChild?.textContent;
    return row.getAttribute('aria-disabled') ? `(${text})` : text;
  });
  expect(rows).toEqual(expected);
});

test('a greyed row leaves the sheet open; any other acts once, when the sheet has gone', async () => {
  const onOptimize = vi.fn();
  planDay({ onOptimize });
  fireEvent.click(screen.getByTestId('run-plan-list-outline'));
  fireEvent.click(screen.getByTestId('run-plan-sparkles-outline'));
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  await nextFrame();
  expect(onOptimize).toHaveBeenCalledOnce();

  fireEvent.click(screen.getByTestId('run-plan-day'));
  fireEvent.click(screen.getByLabelText('Close'));
  await nextFrame();
  expect(onOptimize).toHaveBeenCalledOnce();
});
