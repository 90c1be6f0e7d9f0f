import { expect, test } from 'vitest';
import { startingTaxForm, validateInvoiceSetup } from './taxSetup';

test.each([
  [null, false, '', '', 'country'],
  ['AU', null, '10', '1', 'choice'],
  ['AU', false, 'x', '', null],
  ['US', true, '', '', 'rate'],
  ['US', true, '0', '', 'rate'],
  ['US', true, '30.01', '', 'rate'],
  ['US', true, '7%', '', 'rate'],
  ['US', true, '30', '', null],
  ['NZ', true, ' 8,875 ', '', null],
  ['GB', true, '20', ' ', 'id'],
  ['AU', true, '10', '12', 'abn'],
  ['AU', true, '10', '51 824 753 565', 'abn'],
  ['AU', true, '10', ' 51-824-753-556 ', null],
  ['AU', true, '10', 'ABN: 51 824 753 556', null],
])('in %s, charging %s at %j with the number %j: %s', (country, charges, rate, id, problem) => {
  expect(validateInvoiceSetup(country, charges, rate, id)).toBe(problem);
});

test('an ABN that was stored before it was checked doesn’t keep the rate from being changed', () => {
  expect(validateInvoiceSetup('AU', true, '12', '12 ', '12 ')).toBeNull();
});

test.each([
  ['US', false, null, false, ''],
  ['US', true, 7, true, '7'],
  ['AU', false, null, null, '10'],
])(
  'in %s, registered %s with the rate %s, the form starts at %s and %j',
  (country, is_gst_registered, custom_tax_rate, charges, rate) => {
    const form = startingTaxForm({ country, is_gst_registered, custom_tax_rate, business_abn: null });
    expect(form).toEqual({ charges, rate, registration: '' });
  },
);
