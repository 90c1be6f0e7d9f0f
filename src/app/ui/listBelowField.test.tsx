import { act, cleanup, render, screen } from '@testing-library/react';
import { useContext } from 'react';
import { FlatList, ScrollView } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { watchKeyboard } from '@/platform/keyboard';
import { KeyboardSafeScrollView, ListBelowField, renderFieldScrollView } from './KeyboardSafeScrollView';

vi.mock('@/platform/keyboard', () => ({
  watchKeyboard: vi.fn(() => vi.fn()),
  getFocusedField: () => ({ measureInWindow: (tell: (...box: number[]) => void) => tell(0, 200, 300, 50) }),
}));

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  vi.mocked(watchKeyboard).mockClear();
});

const openKeyboard = () =>
  act(() => vi.mocked(watchKeyboard).mock.calls.forEach(([tell]) => tell({ phase: 'shown', top: 400 })));

const List = () => <ScrollView ref={useContext(ListBelowField)} testID="list" />;

test('above the keyboard, a field makes room for the list below it', async () => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return this === screen.getByTestId('list')
      ? new DOMRect(0, 250, 300, 276)
      : new DOMRect(0, 100, 300, 250);
  });
  const scroll = vi.fn();
  render(
    <KeyboardSafeScrollView testID="form">
      <List />
    </KeyboardSafeScrollView>,
  );
  screen.getByTestId('form').scroll = scroll;
  openKeyboard();
  // The field alone would be visible as it is.
  await vi.waitFor(() => expect(scroll).toHaveBeenCalledWith(expect.objectContaining({ top: 80 })));
});

test('a list moves the field in its header to the top, as what it finds stands below', async () => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 300, 200));
  const scroll = vi.fn();
  render(
    <FlatList
      testID="rows"
      data={[]}
      renderItem={() => null}
      renderScrollComponent={renderFieldScrollView}
    />,
  );
  screen.getByTestId('rows').scroll = scroll;
  openKeyboard();
  await vi.waitFor(() => expect(scroll).toHaveBeenCalledWith(expect.objectContaining({ top: 180 })));
});
