import { expect, test } from 'vitest';
import { shortenAddress, weekCardContent, weekCardTone } from './weekCardContent';

const ada = { clientName: ' Ada Fern ', address: '42 Elm Street', serviceType: 'Mowing', time: '~ 08:00' };

test.each([
  [95, ada, 'Ada | ~ 08:00'],
  [96, ada, 'Ada | ~ 08:00 | Mowing'],
  [119, ada, 'Ada | ~ 08:00 | Mowing'],
  [120, ada, 'Ada Fern | 42 Elm | Mowing · ~ 08:00'],
  [95, { clientName: '  ' }, 'Job'],
  [120, { serviceType: 'Mowing' }, 'Job | Mowing'],
])('a card %i wide of %o', (width, texts, expected) => {
  const { name, lines } = weekCardContent({ ...texts, fallbackName: 'Job' }, width);
  expect([name, ...lines].join(' | ')).toBe(expected);
});

test.each([
  ['123 N. Main St, Springfield', '123 N. Main'],
  ['9 West Riverbend Parade', '9 West Riverbend'],
  ['100 Bridgewatertown Rd', '100 Bridgewater…'],
  ['4 Newton Road', '4 Newton'],
  ['Unit 4, 9 Hill Rd', 'Unit 4'],
  [', Riverton', ''],
])('%s in short', (address, expected) => {
  expect(shortenAddress(address)).toBe(expected);
});

test.each([
  ['pending', 'disputed', 'dangerBg'],
  ['to_invoice', 'unpaid', 'warningBg'],
  ['on_site', 'unpaid', 'successBg'],
  ['refunded', 'refunded', 'infoBg'],
] as const)('the colour of a job that is %s and %s', (state, payment, expected) => {
  expect(weekCardTone(state, payment)[0]).toBe(expected);
});
