import { act, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { MapPin, MapView } from '.';
import { cameraShowing, moved, NO_INSETS, offsetOf } from './projection';
import { spotsToDraw } from './thinning';
import type { MapCamera } from './types';

const brisbane = { lat: -27.47, lng: 153.02 };
const sydney = { lat: -33.87, lng: 151.21 };
const size = { width: 400, height: 300 };

test('a fit reaches the insets, with north at the top', () => {
  const camera = cameraShowing([sydney, brisbane], { ...NO_INSETS, top: 70, bottom: 30 }, size);
  const [north, south] = [offsetOf(brisbane, camera), offsetOf(sydney, camera)];
  expect([north.y, south.y]).toEqual([expect.closeTo(70 - 150), expect.closeTo(150 - 30)]);
  expect(north.x).toBeGreaterThan(south.x);
});

test('a place stays under the finger that drags and zooms it', () => {
  const camera = cameraShowing([sydney, brisbane], NO_INSETS, size);
  const after = moved(camera, offsetOf(sydney, camera), { x: 10, y: 20 }, 2);
  expect(offsetOf(sydney, after)).toEqual({ x: expect.closeTo(10), y: expect.closeTo(20) });
});

test('of a crowd of pins those on top are drawn, and all of them from nearer', () => {
  const crowd = Array.from({ length: 2000 }, (_, i) => ({ lat: -33 - i / 2000, lng: 151, zIndex: 1 }));
  const [chosen, neighbour] = [Object.assign(crowd[1001]!, { zIndex: 2 }), crowd[1002]!];
  const drawnAround = (places: typeof crowd) =>
    spotsToDraw(crowd, ({ zIndex }) => zIndex, { ...cameraShowing(places, NO_INSETS, size), ...size });

  expect(drawnAround(crowd).length).toBeLessThan(30);
  expect(drawnAround(crowd)).toContain(chosen);
  expect(drawnAround([chosen])).toEqual(expect.arrayContaining([chosen, neighbour]));
});

function showMap() {
  const camera = createRef<MapCamera>();
  const heard = vi.fn<(what: string) => void>();
  const region = { latitude: brisbane.lat, longitude: brisbane.lng, latitudeDelta: 0.1, longitudeDelta: 0.1 };
  render(
    <MapView
      ref={camera}
      initialRegion={region}
      mapStyle={[]}
      onReady={() => {}}
      onPress={() => heard('map')}
    >
      <MapPin at={brisbane} label="Brisbane" title="Ann" onPress={() => heard('pin')} />
      <MapPin at={sydney} label="Sydney" />
    </MapView>,
  );
  return { camera, heard };
}
const pins = () => screen.queryAllByRole('button').map((pin) => pin.getAttribute('aria-label'));

test('only the pins in view are drawn', () => {
  const { camera } = showMap();
  expect(pins()).toEqual(['Brisbane']);
  act(() => camera.current?.fit([sydney], NO_INSETS, false));
  expect(pins()).toEqual(['Sydney']);
});

test('a tap on a pin does not reach the map, and a drag is no tap', () => {
  const { heard } = showMap();
  const map = screen.getByTestId('map');
  fireEvent.click(screen.getByRole('button'));
  screen.getByText('Ann');
  fireEvent.click(map);

  fireEvent.pointerDown(map, { pointerId: 1, clientX: 0, clientY: 0 });
  fireEvent.pointerMove(map, { pointerId: 1, clientX: 400, clientY: 0 });
  fireEvent.pointerUp(map, { pointerId: 1 });
  fireEvent.click(map);
  expect([heard.mock.calls.flat(), pins()]).toEqual([['pin', 'map'], []]);
});

test('a drag selects no text in Safari, which knows only the older name of that rule', () => {
  const region = { latitude: 0, longitude: 0, latitudeDelta: 1, longitudeDelta: 1 };
  // The test DOM drops this rule from an element's style.
  const html = renderToStaticMarkup(<MapView initialRegion={region} mapStyle={[]} onReady={() => {}} />);
  expect(html).toContain('-webkit-user-select:none');
});
