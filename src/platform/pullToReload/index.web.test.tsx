import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { ScrollView, Text } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { PullToReload } from './index.web';

afterEach(cleanup);

const at = (touch: object) => ({ touches: [touch], changedTouches: [touch] });

test.each([
  ['a pull from the top', 0, [0, 120], 'touchEnd', 1],
  ['a short pull', 0, [0, 60], 'touchEnd', 0],
  ['scrolling back up', 300, [0, 400], 'touchEnd', 0],
  ['a slanting swipe of a card', 0, [200, 120], 'touchEnd', 0],
  ['a pull that the system takes over', 0, [0, 120], 'touchCancel', 0],
] as const)('%s', (_case, scrollTop, [clientX, clientY], end, reloads) => {
  const reload = vi.fn();
  render(
    <ScrollView testID="list" refreshControl={<PullToReload refreshing={false} onRefresh={reload} />} />,
  );
  const list = screen.getByTestId('list');
  list.scrollTop = scrollTop;
  fireEvent.touchStart(list, at({ identifier: 0, clientX: 0, clientY: 0 }));
  list.scrollTop = 0;
  fireEvent.touchMove(list, at({ identifier: 0, clientX, clientY }));
  fireEvent[end](list, { touches: [], changedTouches: [{ identifier: 0, clientX, clientY }] });
  expect(reload).toHaveBeenCalledTimes(reloads);
});

test('a pull ends with its finger, though a load has replaced the row under it', () => {
  const reload = vi.fn();
  const list = (row: string) => (
    <ScrollView refreshControl={<PullToReload refreshing={false} onRefresh={reload} />}>
      <Text key={row}>{row}</Text>
    </ScrollView>
  );
  const { rerender } = render(list('Ada'));
  const touched = screen.getByText('Ada');
  fireEvent.touchStart(touched, at({ identifier: 0, clientX: 0, clientY: 0 }));
  fireEvent.touchMove(touched, at({ identifier: 0, clientX: 0, clientY: 120 }));
  screen.getByRole('progressbar');

  rerender(list('Bea'));
  fireEvent.touchEnd(touched, at({ identifier: 0, clientX: 0, clientY: 120 }));
  expect(reload).toHaveBeenCalledOnce();
  expect(screen.queryByRole('progressbar')).toBeNull();
});
