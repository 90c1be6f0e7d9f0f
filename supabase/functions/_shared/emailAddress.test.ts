/*
 * Pins down that `isEmailAddress` takes exactly one bare address with a dot inside its domain:
 * display names, lists, misplaced dots, accented letters and empty text are refused.
 */
import { expect, test } from 'vitest';
import { isEmailAddress } from './emailAddress.ts';

test.each([
  ['shop@green.example', true],
  ["jim&jo.o'hara+lawn@mail.green-example.com.au", true],
  ['shop@green', false],
  ['shop@.example', false],
  ['shop@green.', false],
  ['shop.@green.example', false],
  ['jim..jo@green.example', false],
  ['josé@green.example', false],
  ['Shop <shop@green.example>', false],
  ['jim@green.example, jo@green.example', false],
  ['a@b@green.example', false],
  ['', false],
])('"%s" is an e-mail address: %s', (text, expected) => {
  expect(isEmailAddress(text)).toBe(expected);
});
