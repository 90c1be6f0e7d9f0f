import { expect, jest, test } from '@jest/globals';
import { type HostInstance, TextInput } from 'react-native';
import { getFocusedField } from '@/platform/keyboard';

const partOf = (parentElement: HostInstance | null, tagName = 'RN:View') =>
  ({ parentElement, tagName }) as HostInstance;

test('a field in a sheet isn’t part of the list whose row opened the sheet', () => {
  const list = partOf(null);
  const row = partOf(list);
  const focus = jest.spyOn(TextInput.State, 'currentlyFocusedInput');

  const search = partOf(row);
  focus.mockReturnValue(search);
  expect(getFocusedField(list)).toBe(search);

  const note = partOf(partOf(row, 'RN:ModalHostView'));
  focus.mockReturnValue(note);
  expect(getFocusedField(list)).toBeNull();
  expect(getFocusedField()).toBe(note);
});
