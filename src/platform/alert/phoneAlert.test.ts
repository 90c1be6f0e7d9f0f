import type { AlertButton, AlertOptions } from 'react-native';
import { expect, test, vi } from 'vitest';
import { showAlert } from './index.ts';

type Draw = (title: string, message: string, buttons: AlertButton[], options: AlertOptions) => void;
const draw = vi.hoisted(() => vi.fn<Draw>());
vi.mock('react-native', () => ({ Alert: { alert: draw }, Platform: { OS: 'android' } }));

test('Android, which draws three buttons, offers the others behind one of them', async () => {
  const days = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
  const drawn: string[][] = [];
  const press = (wanted: string) =>
    draw.mockImplementation((_title, _message, buttons) => {
      drawn.push(buttons.map(({ text }) => text!));
      (buttons.find(({ text }) => text === wanted) ?? buttons.at(-1))?.onPress?.();
    });
  const buttons = days.map((text) => ({ text }));

  press('Thursday');
  expect(await showAlert('When?', undefined, buttons)).toBe(3);
  expect(drawn).toEqual([
    ['Monday', 'Tuesday', '…'],
    ['Wednesday', 'Thursday', 'Friday'],
  ]);
  draw.mockImplementation((_title, _message, _buttons, options) => options.onDismiss?.());
  expect(await showAlert('When?', undefined, buttons)).toBeNull();
});
