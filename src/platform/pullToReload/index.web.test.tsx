import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { ScrollView } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { PullToReload } from './index.web';

afterEach(cleanup);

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
  const at = (touch: object) => ({ touches: [touch], changedTouches: [touch] });
  list.scrollTop = scrollTop;
  fireEvent.touchStart(list, at({ identifier: 0, clientX: 0, clientY: 0 }));
  list.scrollTop = 0;
  fireEvent.touchMove(list, at({ identifier: 0, clientX, clientY }));
  fireEvent[end](list, { touches: [], changedTouches: [{ identifier: 0, clientX, clientY }] });
  expect(reload).toHaveBeenCalledTimes(reloads);
});
