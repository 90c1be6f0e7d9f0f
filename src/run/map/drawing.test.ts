/*
 * Checks the number, colour, spoken text and stacking level of the pins for one run, an overview
 * and members with colours.
 */
import { expect, test } from 'vitest';
import { stopPins } from './drawing';
import { type MapMarker, ROUTE_BLUE } from './itinerary';

const place = { label: 'Ann', lat: 1, lng: 1 };
/**
 * The stop without a valid latitude gets no pin but still uses up number 2, so in one run the
 * timed stop is 3.
 */
const markers: MapMarker[] = [
  { ...place, id: 'done', done: true, fixedStartTime: '06:00', operatorId: 'jo' },
  { ...place, id: 'first', operatorId: 'jo' },
  { ...place, id: 'nowhere', lat: NaN, operatorId: 'jo' },
  { ...place, id: 'timed', fixedStartTime: '07:30:00', operatorId: 'kim' },
  { ...place, id: 'last' },
];
/**
 * The same in all three cases: being done outweighs its fixed time and its member's colour.
 */
const done = [null, '#557561', 'Completed stop', 1];
const fixed = 'Fixed appointment at 7:30';

// With colours each member is counted separately, and so are the unassigned, which is why three
// pins have number 1.
test.each([
  [
    'one run',
    true,
    undefined,
    [
      [1, ROUTE_BLUE, 'Stop 1', 30],
      [3, '#000000', fixed, 40],
      [4, '#000000', 'Stop 4', 10],
    ],
  ],
  [
    'an overview',
    false,
    undefined,
    [
      [null, '#000000', undefined, 10],
      [null, '#000000', fixed, 40],
      [null, '#000000', undefined, 10],
    ],
  ],
  [
    'members with colours',
    true,
    { jo: 'teal' },
    [
      [1, 'teal', 'Stop 1', 30],
      [1, '#000000', fixed, 40],
      [1, ROUTE_BLUE, 'Stop 1', 30],
    ],
  ],
])('the pins of %s', (_case, isNumbered, colors, open) => {
  const pins = stopPins(markers, isNumbered, colors);
  expect(pins.map((pin) => [pin.number, pin.color, pin.description, pin.zIndex])).toEqual([done, ...open]);
});
