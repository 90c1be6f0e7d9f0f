import { expect, test } from 'vitest';
import { limitTravel, moved, dropPlace } from './drag';

test.each([
  [1, 20, 'abcd'],
  [1, 61, 'acbd'],
  [1, 159, 'acbd'],
  [1, 900, 'acdb'],
  [3, -61, 'abdc'],
  [3, -900, 'dabc'],
])('among rows of unlike heights, row %i dragged by %i gives %s', (from, pull, order) => {
  const heights = [80, 80, 120, 80];
  const to = dropPlace(heights, from, limitTravel(heights, from, pull));
  expect(moved(['a', 'b', 'c', 'd'], { from, to }).join('')).toBe(order);
});
