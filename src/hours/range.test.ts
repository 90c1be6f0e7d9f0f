/*
 * Pins the edges of `rangeDays`: both ends count, leap day included, while a reversed or
 * unreadable range gives an empty list.
 */
import { expect, test } from 'vitest';
import { rangeDays } from './range';

test('a range has each of its days, but never more than 62', () => {
  expect(rangeDays('2024-02-28', '2024-03-01')).toEqual(['2024-02-28', '2024-02-29', '2024-03-01']);
  expect(rangeDays('2025-01-01', '2025-04-10')).toHaveLength(62);
  expect(rangeDays('2025-01-02', '2025-01-01')).toEqual([]);
  expect(rangeDays('2025-01-02', 'soon')).toEqual([]);
});
