import { expect, test } from 'vitest';
import { mayOpenTaxSnapshot } from './snapshotPermission';

test.each([
  ['admin', false, true],
  ['office', true, true],
  ['office', false, false],
  ['office', null, false],
  ['operator', true, false],
  [null, true, false],
])('a member who is %s, with the right to see finances %s', (role, canSeeFinances, expected) => {
  expect(mayOpenTaxSnapshot(role, canSeeFinances)).toBe(expected);
});
