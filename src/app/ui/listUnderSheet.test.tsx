import { act, render, screen } from '@testing-library/react';
import { FlatList, Modal, TextInput } from 'react-native';
import { expect, test, vi } from 'vitest';
import { watchKeyboard } from '@/platform/keyboard';
import { renderFieldScrollView } from './KeyboardSafeScrollView';

vi.mock('@/platform/keyboard', async (original) => ({
  ...(await original<object>()),
  watchKeyboard: vi.fn(() => vi.fn()),
}));

test('a list stays where it is while the keyboard is open for a field over it', () => {
  vi.useFakeTimers();
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return this.matches('input') ? new DOMRect(0, 160, 300, 50) : new DOMRect(0, 350, 300, 158);
  });
  render(
    <>
      <FlatList
        testID="rows"
        data={[]}
        renderItem={() => null}
        renderScrollComponent={renderFieldScrollView}
      />
      <Modal visible>
        <TextInput aria-label="Amount" />
      </Modal>
    </>,
  );
  const scroll = vi.fn();
  screen.getByTestId('rows').scroll = scroll;
  act(() => screen.getByLabelText('Amount').focus());
  act(() => vi.mocked(watchKeyboard).mock.calls.forEach(([tell]) => tell({ phase: 'shown', top: 508 })));
  act(() => void vi.advanceTimersByTime(1000));
  expect(scroll).not.toHaveBeenCalled();
});
