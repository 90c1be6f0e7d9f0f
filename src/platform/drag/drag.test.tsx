import { expect, test, vi } from 'vitest';
import { cancelPress } from '.';

test('the click that ends a drag presses nothing, but the next one does', () => {
  const pressed = vi.fn();
  const button = document.body.appendChild(document.createElement('button'));
  button.addEventListener('click', pressed);
  const send = (...types: string[]) =>
    types.forEach((type) => button.dispatchEvent(new Event(type, { bubbles: true })));

  send('pointerdown');
  cancelPress();
  send('pointerup', 'click');
  expect(pressed).not.toHaveBeenCalled();
  send('pointerdown', 'pointerup', 'click');
  expect(pressed).toHaveBeenCalledOnce();
});
