import { expect, test } from 'vitest';
import { readRate } from './rate';

test.each([
  [' 12.5 an hour', 12.5],
  ['32,50', 32.5],
  ['1,250', 1250],
  ['-3', -3],
  ['thirty', null],
  ['1e999', null],
])('the rate "%s" is read as %s', (typed, rate) => {
  expect(readRate(typed)).toBe(rate);
});
