import { cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { type Ref, useImperativeHandle } from 'react';
import type { SwipeableMethods, SwipeDirection } from 'react-native-gesture-handler/ReanimatedSwipeable';
import { afterEach, expect, test, vi } from 'vitest';
import { SplitActionButton, SwipeableJobRow, type SwipeRegistry, useSwipeRegistry } from './swipeRow';

// The test DOM has no sizes, so rows can't be dragged. Tests open and close them by hand.
const control = vi.hoisted(() => ({
  rows: new Map<string, (direction: SwipeDirection) => void>(),
  closings: [] as (() => void)[],
}));
vi.mock('react-native-gesture-handler/ReanimatedSwipeable', () => {
  interface Props {
    ref: Ref<Pick<SwipeableMethods, 'close'>>;
    onSwipeableWillOpen: () => void;
    onSwipeableOpen?: (direction: SwipeDirection) => void;
    onSwipeableClose: () => void;
    children: string;
  }
  function Swipeable({ ref, children, ...notices }: Props) {
    useImperativeHandle(ref, () => ({ close: () => void control.closings.push(notices.onSwipeableClose) }));
    control.rows.set(children, (direction) => {
      notices.onSwipeableWillOpen();
      notices.onSwipeableOpen?.(direction);
    });
    return children;
  }
  return { SwipeDirection: { LEFT: 'left', RIGHT: 'right' }, default: Swipeable };
});

const swipe = (row: string, direction: 'left' | 'right') =>
  control.rows.get(row)!(direction as SwipeDirection);
const finishClosing = () => control.closings.splice(0).forEach((close) => close());

/** Rows whose actions add their label to `done`. */
function aList(ids: string[], registry: SwipeRegistry, done: string[], activateOnOpen = false) {
  const action = (label: string) => ({ label, icon: 'cash' as const, onPress: () => void done.push(label) });
  return ids.map((id) => (
    <SwipeableJobRow
      key={id}
      id={id}
      registry={registry}
      left={action(`pay ${id}`)}
      right={action(`delete ${id}`)}
      activateOnOpen={activateOnOpen}
    >
      {id}
    </SwipeableJobRow>
  ));
}

afterEach(cleanup);

test('one row of a list is open at most', () => {
  const { current: registry } = renderHook(useSwipeRegistry).result;
  const done: string[] = [];
  const { rerender } = render(aList(['a', 'b'], registry, done));
  swipe('a', 'left');
  swipe('b', 'left');
  expect(control.closings).toHaveLength(1);
  finishClosing();
  expect(registry.currentlyOpen).toBe('b');

  rerender(aList(['a'], registry, done));
  swipe('a', 'left'); // the open row has left the screen
  expect(control.closings).toEqual([]);
  expect(done).toEqual([]);
});

test('a swipe that does the action itself leaves the row closed', () => {
  const { current: registry } = renderHook(useSwipeRegistry).result;
  const done: string[] = [];
  render(aList(['a'], registry, done, true));
  swipe('a', 'right');
  swipe('a', 'left');
  expect(done).toEqual(['pay a', 'delete a']);
  finishClosing();
  expect(registry.currentlyOpen).toBeNull();
});

test('a bar that is off takes no taps', () => {
  const tapped = vi.fn();
  const halves = { onDone: () => tapped('done'), onInvoice: () => tapped('invoice') };
  const { rerender } = render(<SplitActionButton {...halves} invoiceLabel="Done and bill" />);
  const tapBoth = () => screen.getAllByRole('button').forEach((half) => fireEvent.click(half));
  tapBoth();
  rerender(<SplitActionButton {...halves} disabled />);
  tapBoth();
  expect(tapped.mock.calls).toEqual([['done'], ['invoice']]);
});
