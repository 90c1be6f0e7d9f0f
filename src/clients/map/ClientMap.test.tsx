/*
 * Tests the client map through what a user sees: pins and their opacity, the card of a pin, and
 * the notes. Most tests start with `showMap`, which installs fake timers and returns a function
 * that changes the query and lets a second pass. The last one tests the panel around the map, with
 * real timers and the stored setting.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { aClient } from '../../../tests/support/records.ts';
import '../../../tests/support/screens.ts';
import { storage } from '@/platform/storage';
import { ClientMap } from './ClientMap';
import { CLIENT_MAP_EXPANDED_KEY, ClientMapPanel } from './ClientMapPanel';

// Real timers come back after each test, because the last test waits for storage in real time.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const at = (name: string, lat: number, lng = 151.2) => aClient({ name, lat, lng });
/**
 * Ann and Bob share a position and so a pin. Far is some 35 degrees of longitude away, and Una has
 * no position, which is the 1 in `missingCount`.
 */
const clients = [
  at('Ann', -33.9),
  at('Bob', -33.9),
  at('Cy', -33.902),
  at('Di', -33.904),
  at('Far', -31.9, 115.8),
  aClient({ name: 'Una' }),
];
const onOpenClient = vi.fn<(id: string) => void>();
const props = { clients, searchQuery: '', missingCount: 1, onOpenClient };

/**
 * The async form also lets promises settle between the timers.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * Gives label and opacity, such as "Cy 0.25" for a dimmed pin. Pins outside the view aren't
 * listed.
 */
const pins = () =>
  within(screen.getByTestId('map'))
    .queryAllByRole('button')
    .map((pin) => `${pin.getAttribute('aria-label')} ${pin.style.opacity}`);
/**
 * Icon glyphs are private-use characters and become spaces. Without a card the result is
 * undefined.
 */
const card = () =>
  screen
    .queryByTestId('spot-card')
    ?.textContent.replace(/\p{Co}/gu, ' ')
    .trim();

function showMap() {
  // Must come before the render, so that timers started on mounting are fake too.
  vi.useFakeTimers();
  const { rerender } = render(<ClientMap {...props} />);
  return async function search(searchQuery: string) {
    rerender(<ClientMap {...props} searchQuery={searchQuery} />);
    await wait(1000);
  };
}

test('the view leaves a far client out until the search finds them', async () => {
  const search = showMap();
  expect(pins()).toEqual(['2 clients here 1', 'Cy 1', 'Di 1']);
  await search('far');
  expect(pins()).toEqual(['Far 1']);
  await search('bob');
  // Bob alone matches, yet the pin he shares with Ann stays bright.
  expect(pins()).toEqual(['2 clients here 1', 'Cy 0.25', 'Di 0.25']);
  screen.getByText('1 match on the map · 1 client has no map location');
  await search('una');
  // Una matches but has no pin, so the rest are dimmed and the view returns to them.
  expect(pins()).toEqual(['2 clients here 0.25', 'Cy 0.25', 'Di 0.25']);
  screen.getByText('No matching clients on the map');
});

test('a map that the user has moved stays there until it is recentred', async () => {
  const search = showMap();
  await wait(1000);
  const map = screen.getByTestId('map');
  fireEvent.pointerDown(map, { pointerId: 1, clientX: 0, clientY: 0 });
  fireEvent.pointerMove(map, { pointerId: 1, clientX: 900, clientY: 0 });
  fireEvent.pointerUp(map, { pointerId: 1 });
  await search('zzz'); // finds nobody, so the map has no reason to move
  expect(pins()).toEqual([]);
  fireEvent.click(screen.getByLabelText('Fit the map to your clients'));
  await wait(1000);
  expect(pins()).toHaveLength(3);
});

test('a pin’s card lists the matches first, opens a client, and goes with the query', async () => {
  const search = showMap();
  await search('bob');
  fireEvent.click(screen.getByLabelText('2 clients here'));
  // Ann comes first in `clients`, but Bob is the match.
  expect(card()).toBe('2 clients hereBob Ann');
  fireEvent.click(screen.getByText('Ann'));
  expect(onOpenClient).toHaveBeenCalledWith(clients[0]!.id);
  await search('');
  expect(card()).toBeUndefined();
});

test('the touch on a pin may reach the map too, before or after; only a later one closes the card', async () => {
  showMap();
  const tapMap = () => fireEvent.click(screen.getByTestId('map'));
  // The map is tapped 100 ms before the pin and 500 ms after it, and the card stays. The tap a
  // second later closes it.
  tapMap();
  await wait(100);
  fireEvent.click(screen.getByLabelText('Cy'));
  await wait(500);
  tapMap();
  await wait(1000);
  expect(card()).toBe('Cy');
  tapMap();
  await wait(250);
  expect(card()).toBeUndefined();
});

test('the panel opens as it was left, unless the user was quicker than the phone’s memory', async () => {
  render(<ClientMapPanel {...props} />);
  // Pressed before the stored setting has been read, so that late answer must not close the map.
  fireEvent.click(screen.getByText('Show map'));
  await act(() => storage.get(CLIENT_MAP_EXPANDED_KEY)); // answers after the panel's own read
  screen.getByTestId('map');

  cleanup();
  // Nothing is pressed this time: the map appears because the first panel stored that it was open.
  render(<ClientMapPanel {...props} />);
  await screen.findByTestId('map');
});
