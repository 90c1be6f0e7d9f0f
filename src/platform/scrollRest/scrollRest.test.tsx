import { fireEvent, render, screen } from '@testing-library/react';
import { ScrollView, Text } from 'react-native';
import { expect, test, vi } from 'vitest';
import { useScrollRest } from '.';

const onRest = vi.fn();
const finger = { touches: [{}], changedTouches: [{}] };

const List = ({ row }: { row: string }) => (
  <ScrollView horizontal testID="list" {...useScrollRest({ onMove: () => {}, onRest })}>
    <Text key={row}>{row}</Text>
  </ScrollView>
);

test('a list rests once it is let go, also by a finger whose row has been replaced', () => {
  vi.useFakeTimers();
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(390);
  const { rerender } = render(<List row="Loading" />);
  const touched = screen.getByText('Loading');
  fireEvent.touchStart(touched, finger);
  fireEvent.scroll(screen.getByTestId('list'), { target: { scrollLeft: 60 } });
  vi.advanceTimersByTime(1000);
  expect(onRest).not.toHaveBeenCalled();

  rerender(<List row="Ada" />);
  fireEvent.touchEnd(touched, finger);
  vi.advanceTimersByTime(1000);
  expect(onRest.mock.calls).toEqual([[60]]);
});
