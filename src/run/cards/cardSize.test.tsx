import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import { type CardSize, CardSizeToggle, popoverPlace, useCardSize } from './cardSize';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function List({ name, fallback }: { name: string; fallback: CardSize }) {
  const { size, setSize, ready } = useCardSize(name, fallback);
  return ready ? (
    <div title={size}>
      <CardSizeToggle size={size} onChange={setSize} />
    </div>
  ) : null;
}

test('a list follows its default until a size is picked, and then keeps that for itself', async () => {
  await storage.set('card_size:run', 'huge');
  const { rerender } = render(<List name="run" fallback="full" />);
  await screen.findByTitle('full');
  rerender(<List name="run" fallback="compact" />);
  await screen.findByTitle('compact');

  fireEvent.click(screen.getByRole('button', { name: 'Card size' }));
  screen.getByRole('button', { name: 'Medium', pressed: true });
  fireEvent.click(screen.getByRole('button', { name: 'Small' }));
  screen.getByTitle('line');
  expect(screen.queryByText('Small')).toBeNull();

  rerender(<List name="quotes" fallback="compact" />);
  await screen.findByTitle('compact');
  rerender(<List name="run" fallback="full" />);
  await screen.findByTitle('line');
});

test('a phone that can’t store still takes a pick', async () => {
  vi.spyOn(storage, 'get').mockRejectedValue(new Error('No storage'));
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('No storage'));
  const { result } = renderHook(() => useCardSize('invoices', 'line'));
  await waitFor(() => expect(result.current).toMatchObject({ ready: true, size: 'line' }));
  act(() => result.current.setSize('full'));
  expect(result.current.size).toBe('full');
});

test.each([
  [200, 100, { top: 152, left: 62 }],
  [0, 100, { top: 152, left: 12 }],
  [342, 780, { top: 664, left: 192 }],
])('the popover of a button at %d, %d stays in the window', (x, y, place) => {
  expect(popoverPlace({ x, y, width: 48, height: 48 }, { width: 390, height: 844 })).toEqual(place);
});
