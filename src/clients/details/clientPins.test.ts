import { expect, test } from 'vitest';
import {
  buildClientPins,
  groupPinsByLocation,
  isGroupDimmed,
  matchingPinIds,
  orderGroupClients,
  pinsToFrame,
  readClientCoords,
  regionForPins,
  withoutOutliers,
} from './clientPins';

test.each([
  ['-33.8', 151, { lat: -33.8, lng: 151 }],
  [90, -180, { lat: 90, lng: -180 }],
  [0, 151, { lat: 0, lng: 151 }],
  [0, 0, null],
  [' ', 151, null],
  [null, 151, null],
  [90.0001, 151, null],
])('the place of %j, %j', (lat, lng, expected) => expect(readClientCoords({ lat, lng })).toEqual(expected));

const clients = [
  { id: 'a', name: 'Ada', address_text: '1 Hill Rd', lat: -33.868821, lng: 151.20929 },
  { id: 'b', name: 'Bo', phone: '0412', lat: -33.868824, lng: 151.209291 },
  { id: 'c', name: 'Cy', lat: -33.9, lng: 151.1 },
  { id: 'nowhere', name: 'Hilly' },
];
const pins = buildClientPins(clients);

test('a search dims the spots where it finds nobody, and puts whom it finds first', () => {
  const matches = matchingPinIds(pins, '0412');
  const groups = groupPinsByLocation(pins);
  expect(groups.map((group) => orderGroupClients(group, matches).map(({ id }) => id))).toEqual([
    ['b', 'a'],
    ['c'],
  ]);
  expect(groups.map((group) => isGroupDimmed(group, matches))).toEqual([false, true]);
  expect(groups.map((group) => isGroupDimmed(group, matchingPinIds(pins, ' ')))).toEqual([false, false]);
  expect(pinsToFrame(pins, matches)).toEqual([pins[1]]);
});

test('a client without a pin can hide those who match less well', () => {
  expect(matchingPinIds(pins, 'hill')).toEqual(new Set(['a']));
  const matches = matchingPinIds(pins, 'hill', clients);
  expect(matches).toEqual(new Set());
  expect(pinsToFrame(pins, matches)).toBe(pins);
});

test.each([
  ['far away among five', 4, -15, 4],
  ['among four it may be meant', 3, -15, 4],
  ['within 300 km', 4, -31, 5],
])('a pin apart from the others: %s', (_case, near, lat, kept) => {
  const town = Array.from({ length: near }, (_, index) => ({ lat: -33 - index / 100, lng: 151 }));
  expect(withoutOutliers([...town, { lat, lng: 151 }])).toHaveLength(kept);
});

test('the frame leaves a margin, and is neither tiny nor larger than the world', () => {
  const frameOf = (...lngs: number[]) => regionForPins(lngs.map((lng) => ({ lat: 5, lng })));
  expect(frameOf(10, 20)).toEqual({ latitude: 5, longitude: 15, latitudeDelta: 0.02, longitudeDelta: 13 });
  expect(frameOf(-170, 170)?.longitudeDelta).toBe(360);
  expect(frameOf()).toBeNull();
});
