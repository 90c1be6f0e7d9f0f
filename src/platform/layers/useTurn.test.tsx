import { act, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useTurn } from './useTurn';

/** What the system's modals are told, by name. */
const told: Record<string, ReturnType<typeof useTurn>> = {};
const dismissed = vi.fn();

function Layer({ name, visible }: { name: string; visible: boolean }) {
  const onDismiss = () => void dismissed(name);
  told[name] = useTurn({ visible, onDismiss }, { takesTurns: true, unmountMs: 600 });
  return null;
}

/** Draws the layers that are named, each open or closed. */
function screenWith(first: Record<string, boolean>) {
  const draw = (layers: Record<string, boolean>) =>
    Object.entries(layers).map(([name, visible]) => <Layer key={name} name={name} visible={visible} />);
  const { rerender, unmount } = render(draw(first));
  leave = unmount;
  return (layers: Record<string, boolean>) => rerender(draw(layers));
}
let leave: () => void;

const goes = (name: string) => act(() => told[name]!.onDismiss!());
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));

beforeEach(() => {
  vi.useFakeTimers();
  dismissed.mockClear();
});
afterEach(() => {
  leave();
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a modal opens once all that were closing have gone, wherever it stands in the tree', () => {
  const change = screenWith({ next: false, menu: true, sheet: true });
  expect(told.menu!.visible).toBe(true);
  change({ next: true, menu: false, sheet: false });
  goes('menu');
  expect(told.next!.visible).toBe(false);
  goes('sheet');
  expect(told.next!.visible).toBe(true);
  expect(dismissed.mock.calls).toEqual([['menu'], ['sheet']]);
});

test('one that is opened again waits for its own closing', () => {
  const change = screenWith({ menu: true });
  change({ menu: false });
  change({ menu: true });
  expect(told.menu!.visible).toBe(false);
  goes('menu');
  expect(told.menu!.visible).toBe(true);
});

test('one that is closed while it waits never shows, and still reports its end', () => {
  const change = screenWith({ menu: true, next: false });
  change({ menu: false, next: true });
  change({ menu: false, next: false });
  goes('menu');
  expect(told.next!.visible).toBe(false);
  expect(dismissed.mock.calls).toEqual([['next'], ['menu']]);
});

test.each([
  ['is unmounted while open', { next: true }, 600],
  ['never reports its end', { menu: false, next: true }, 1500],
])('one that %s holds the next back for a while only', (_case, layers, ms) => {
  screenWith({ menu: true, next: false })(layers);
  wait(ms - 1);
  expect(told.next!.visible).toBe(false);
  wait(1);
  expect(told.next!.visible).toBe(true);
});
