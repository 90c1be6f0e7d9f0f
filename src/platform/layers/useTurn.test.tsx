import { act, render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SurroundingModal, takeTurn, useTurn } from './useTurn';

/** The props that the system's modals get, by name. */
const told: Record<string, ReturnType<typeof useTurn>> = {};
const dismissed = vi.fn();

interface LayerProps {
  name: string;
  visible: boolean;
  isStacked?: boolean;
  children?: ReactNode;
}

function Layer({ name, visible, isStacked, children }: LayerProps) {
  const onDismiss = () => void dismissed(name);
  const turn = useTurn({ visible, onDismiss }, { takesTurns: true, isStacked, unmountMs: 600 });
  told[name] = turn;
  return <SurroundingModal value={turn.inside}>{children}</SurroundingModal>;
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

const comes = (name: string) => act(() => void told[name]!.onShow!({} as never));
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
  ['never reports its end', { menu: false, next: true }, 3000],
])('one that %s holds the next back for a while only', (_case, layers, ms) => {
  screenWith({ menu: true, next: false })(layers);
  wait(ms - 1);
  expect(told.next!.visible).toBe(false);
  wait(1);
  expect(told.next!.visible).toBe(true);
});

test('on iOS a modal waits for the open one beside it, which leaves after the one inside it', () => {
  const draw = (isPicking: boolean) => (
    <>
      <Layer isStacked name="wizard" visible={!isPicking} />
      <Layer isStacked name="picker" visible={isPicking}>
        <Layer isStacked name="form" visible />
      </Layer>
    </>
  );
  const { rerender, unmount } = render(draw(true));
  leave = unmount;
  comes('picker');
  comes('form');
  const open = () => ['wizard', 'picker', 'form'].filter((name) => told[name]!.visible);

  rerender(draw(false));
  expect(open()).toEqual(['picker']);
  goes('form');
  expect(open()).toEqual([]);
  goes('picker');
  expect(open()).toEqual(['wizard']);
  expect(dismissed.mock.calls).toEqual([['form'], ['picker']]);
});

test('on iOS the second of two that open beside each other at once waits until the first has gone', () => {
  const draw = (chat: boolean, menu: boolean) => (
    <>
      <Layer isStacked name="chat" visible={chat} />
      <Layer isStacked name="menu" visible={menu} />
    </>
  );
  const { rerender, unmount } = render(draw(true, true));
  leave = unmount;
  expect([told.chat!.visible, told.menu!.visible]).toEqual([true, false]);
  comes('chat');
  wait(3000);
  expect(told.menu!.visible).toBe(false);
  rerender(draw(false, true));
  goes('chat');
  expect(told.menu!.visible).toBe(true);
});

test('on iOS one that the system never showed holds back the next for a while only', () => {
  const draw = () => (
    <>
      <Layer isStacked name="chat" visible />
      <Layer isStacked name="menu" visible />
    </>
  );
  leave = render(draw()).unmount;
  wait(2999);
  expect(told.menu!.visible).toBe(false);
  wait(1);
  expect(told.menu!.visible).toBe(true);
});

test('on iOS one that comes slowly, and is closed meanwhile, leaves only after it has come', () => {
  const draw = (isOpen: boolean) => <Layer isStacked name="wizard" visible={isOpen} />;
  const { rerender, unmount } = render(draw(true));
  leave = unmount;
  wait(1400);
  rerender(draw(false));
  wait(200);
  expect(told.wizard!.visible).toBe(true);
  comes('wizard');
  expect(told.wizard!.visible).toBe(false);
});

test('on iOS a modal that had to wait for slow ones inside it still holds back the next until it has gone', () => {
  const draw = (isOpen: boolean) => (
    <>
      <Layer isStacked name="sheet" visible={isOpen}>
        <Layer isStacked name="dialog" visible />
      </Layer>
      <Layer isStacked name="next" visible={!isOpen} />
    </>
  );
  const { rerender, unmount } = render(draw(true));
  leave = unmount;
  comes('sheet');
  rerender(draw(false));
  wait(1700);
  comes('dialog');
  wait(1700);
  expect(told.sheet!.visible).toBe(true);
  goes('dialog');
  expect([told.sheet!.visible, told.next!.visible]).toEqual([false, false]);
  goes('sheet');
  expect(told.next!.visible).toBe(true);
});

test("a sheet of the system opens once the closing modal has gone, and the next modal after that sheet's own end", async () => {
  const change = screenWith({ menu: true, next: false });
  let choose = (_file: string) => {};
  const open = vi.fn(() => new Promise<string>((resolve) => (choose = resolve)));
  const picked = takeTurn(open, 600);
  change({ menu: false });
  await act(() => vi.advanceTimersByTimeAsync(400));
  expect(open).not.toHaveBeenCalled();
  goes('menu');
  await act(() => vi.advanceTimersByTimeAsync(0));
  expect(open).toHaveBeenCalledOnce();

  choose('clients.csv');
  expect(await picked).toBe('clients.csv');
  change({ next: true });
  wait(599);
  expect(told.next!.visible).toBe(false);
  wait(1);
  expect(told.next!.visible).toBe(true);
});

test('a sheet of the system waits for a modal that slides in, which leaves only after it', async () => {
  const draw = (isOpen: boolean) => <Layer isStacked name="form" visible={isOpen} />;
  const { rerender, unmount } = render(draw(true));
  leave = unmount;
  const open = vi.fn(async () => 'photo');
  const picked = takeTurn(open, 600);
  await act(() => vi.advanceTimersByTimeAsync(400));
  expect(open).not.toHaveBeenCalled();
  comes('form');
  // Pickers answer while they still slide out.
  expect(await picked).toBe('photo');
  rerender(draw(false));
  wait(599);
  expect(told.form!.visible).toBe(true);
  wait(1);
  expect(told.form!.visible).toBe(false);
});

test('on iOS a modal that is opened again before it could leave still holds back the one beside it', () => {
  const draw = (isOpen: boolean, isNextOpen = false) => (
    <>
      <Layer isStacked name="sheet" visible={isOpen}>
        <Layer isStacked name="dialog" visible={isOpen} />
      </Layer>
      <Layer isStacked name="next" visible={isNextOpen} />
    </>
  );
  const { rerender, unmount } = render(draw(true));
  leave = unmount;
  comes('sheet');
  comes('dialog');
  rerender(draw(false));
  rerender(draw(true));
  wait(1500);
  rerender(draw(true, true));
  expect(told.next!.visible).toBe(false);
});
