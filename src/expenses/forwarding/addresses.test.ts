import { expect, test } from 'vitest';
import { isReceiptForwardingLive, receiptForwardAddress } from './addresses';

test.each([
  ['AU', 'K7M2', 'expenses+auk7m2@receipts.tavrel.example'],
  ['au', 'k7m2', 'expenses+auk7m2@receipts.tavrel.example'],
  ['AU', 'k-7', null],
  ['AU', '', null],
  ['AU', null, null],
  ['GB', 'k7m2', null],
  ['UK', 'k7m2', null],
  [null, 'k7m2', null],
])('in %s the key %j makes the address %j', (country, key, address) => {
  expect(receiptForwardAddress(country, key)).toBe(address);
  if (address) expect(isReceiptForwardingLive(country)).toBe(true);
});
