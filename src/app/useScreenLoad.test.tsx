import { act, cleanup, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { openRoutes, Stack } from '../../tests/support/routes';
import { tellReplayed } from '@/core/offline/replay';
import { resumeEvents } from '@/core/session';
import { useScreenLoad } from './useScreenLoad';

afterEach(cleanup);

test('a screen loads once, and again on each return, but not while another screen covers it', async () => {
  const load = vi.fn(async () => load.mock.calls.length);
  function Jobs() {
    const { data, isLoading } = useScreenLoad(load, []);
    return <Text>{`Load ${data}${isLoading ? ', loading' : ''}`}</Text>;
  }
  const navigation = openRoutes(
    <>
      <Stack.Screen name="Home" component={Jobs} />
      <Stack.Screen name="Clients">{() => null}</Stack.Screen>
    </>,
  );
  await screen.findByText('Load 1');
  act(() => resumeEvents._emit('routine'));
  expect(load).toHaveBeenCalledOnce();

  act(() => resumeEvents._emit('return'));
  screen.getByText('Load 1, loading'); // stays on show
  await screen.findByText('Load 2');
  act(tellReplayed);
  await screen.findByText('Load 3');

  act(() => navigation.navigate('Clients'));
  act(() => resumeEvents._emit('return'));
  act(tellReplayed);
  expect(load).toHaveBeenCalledTimes(3);
  act(() => navigation.goBack());
  await screen.findByText('Load 4');
});
