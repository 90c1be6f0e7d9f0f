import { expect, test } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { shortenAddress, weekCardContent, weekCardTime, weekCardTone } from './weekCardContent';

const ada = { clientName: ' Ada Fern ', address: '42 Elm Street', serviceType: 'Mowing', time: '~8:00 am' };

test.each([
  [95, ada, 'Ada | ~8:00 am'],
  [96, ada, 'Ada | ~8:00 am | Mowing'],
  [119, ada, 'Ada | ~8:00 am | Mowing'],
  [120, ada, 'Ada Fern | 42 Elm | Mowing · ~8:00 am'],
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
  ['~ 08:00 - 08:40', '~8:00 am'],
  ['~ 12:05 - 13:00', '~12:05 pm'],
  ['~ --:-- - 00:20', ''],
  [undefined, ''],
])('the start of %s', (calculated_window, expected) => {
  setCachedCountry('AU');
  expect(weekCardTime({ fixed_start_time: null, calculated_window })).toBe(expected);
});

test.each([
  ['pending', 'disputed', 'dangerBg'],
  ['to_invoice', 'unpaid', 'warningBg'],
  ['on_site', 'unpaid', 'successBg'],
  ['refunded', 'refunded', 'infoBg'],
] as const)('the colour of a job that is %s and %s', (state, payment, expected) => {
  expect(weekCardTone(state, payment)[0]).toBe(expected);
});
