import { expect, jest, test } from '@jest/globals';
import { fireEvent, render, screen } from '@testing-library/react-native';
import { useContext } from 'react';
import { Dimensions, Platform, Text } from 'react-native';
import { TeamDetails } from '@/closure/endOfDay/TeamDetails';
import { ModalLayer } from '@/platform/layers';
import { ModalTop } from '@/platform/layers/modalTop';

jest.mock('@/closure/admin/AdminDayClosureScreen', () => ({ AdminDayClosureScreen: () => null }));

const ROOM_ABOVE = 62;
const tops: Record<string, { current: number }> = {};

function Place({ name }: { name: string }) {
  tops[name] = useContext(ModalTop);
  return <Text>{name}</Text>;
}

test('views in an iPhone’s page sheet know how far down it begins', async () => {
  await render(
    <ModalLayer presentationStyle="pageSheet">
      <Place name="sheet" />
      <ModalLayer transparent>
        <Place name="dialog" />
      </ModalLayer>
    </ModalLayer>,
  );
  const height = Dimensions.get('window').height - ROOM_ABOVE;
  await fireEvent(screen.getByText('sheet').parent!, 'layout', { nativeEvent: { layout: { height } } });
  expect(tops.sheet!.current).toBe(Platform.OS === 'ios' ? ROOM_ABOVE : 0);
  expect(tops.dialog!.current).toBe(0);
});

test('the rows of the owner’s review can be swiped in Android’s modal too', async () => {
  await render(<TeamDetails date="2025-03-03" navigate={() => {}} onBack={() => {}} />);
  const { type } = screen.getByTestId('eod-team-details');
  expect(type).toBe(Platform.OS === 'android' ? 'RNGestureHandlerRootView' : 'View');
});
