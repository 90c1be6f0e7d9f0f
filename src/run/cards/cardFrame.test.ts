import { expect, test } from 'vitest';
import { Colors } from '@/app/ui/theme';
import { workCardForeground } from './cardFrame';

test.each([
  [Colors.primary, 'white'],
  [Colors.success, 'black'],
  ['#757575', 'white'],
  ['#767676', 'black'],
  ['000000', 'white'],
  ['#000', 'black'],
  ['navy', 'black'],
] as const)('on %s, %s is read best', (color, foreground) => {
  expect(workCardForeground(color)).toBe(Colors[foreground]);
});
