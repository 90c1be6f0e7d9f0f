import { expect, test } from 'vitest';
import { newBlankLine, serviceToLine } from '../lines/lineItems';
import { plainQuote, quoteAmounts, type TaxParties } from './quotePricing';

const parties = (profile: Partial<TaxParties['profile']>, client: Partial<TaxParties['client']> = {}) => ({
  profile: { country: 'AU', is_gst_registered: true, custom_tax_rate: null, ...profile },
  client: { gst_free: false, custom_tax_rate: null, ...client },
});
const US = { country: 'US', custom_tax_rate: 8 };

test.each([
  ['AU prices hold their tax', 110, parties({}), [100, 10, 110]],
  ['not registered', 110, parties({ is_gst_registered: false }), [110, 0, 110]],
  ['an exempt client in NZ', 115, parties({ country: 'NZ' }, { gst_free: true }), [115, 0, 115]],
  ['US tax comes on top', 100, parties(US), [100, 8, 108]],
  ['no exemption in the US', 100, parties(US, { gst_free: true }), [100, 8, 108]],
  ['the client’s own rate comes first', 100, parties(US, { custom_tax_rate: 5.5 }), [100, 5.5, 105.5]],
  ['the total is whole cents', 19.99, parties(US), [19.99, 1.6, 21.59]],
])('%s', (_case, price, who, [net_amount, gst_amount, total_amount]) => {
  expect(quoteAmounts(price, who)).toEqual({ net_amount, gst_amount, total_amount });
});

test('a province’s own tax is in the quote as it will be in the invoice', () => {
  const who = parties({ country: 'CA', secondary_tax_label: 'PST', secondary_tax_rate: 7 });
  expect(quoteAmounts(100, who)).toEqual({
    net_amount: 100,
    gst_amount: 5,
    secondary_tax_amount: 7,
    secondary_tax_label: 'PST',
    total_amount: 112,
  });
});

test('items have figures as prices and the service’s name where they have none, and blank lines are left out', () => {
  const lines = [
    serviceToLine({ name: 'Hedging', price: 80.5 }),
    serviceToLine({ price: 20 }),
    newBlankLine(),
  ];
  const { items, total_amount } = plainQuote('Hedging', lines, parties({}));
  expect(items.map(({ description, price }) => [description, price])).toEqual([
    ['Hedging', 80.5],
    ['Hedging', 20],
  ]);
  expect(total_amount).toBe(100.5);
});
