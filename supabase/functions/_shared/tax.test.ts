/*
 * Pins what `getTaxConfig` and `getCurrencySymbol` answer for countries with settings of their
 * own, without them, or missing.
 */
import { expect, test } from 'vitest';
import { COUNTRIES, CURRENCIES } from './country.ts';
import { getCurrencySymbol, getTaxConfig } from './tax.ts';

// A rate of 0 keeps the country's own. France has no settings, so it gets Australia's, but with 8
// / 100 = 0.08.
test.each([
  ['NZ', null, 0.15, 'IRD Number'],
  ['NZ', 12.5, 0.125, 'IRD Number'],
  ['US', 0, 0, 'Tax ID (EIN)'],
  ['FR', 8, 0.08, 'ABN'],
  [null, 8, 0.1, 'ABN'],
])('a business in %s with a rate of its own of %j %% charges %d', (country, percent, taxRate, label) => {
  expect(getTaxConfig(country, percent)).toMatchObject({ taxRate, taxRegistrationLabel: label });
  expect(getTaxConfig('NZ').taxRate).toBe(0.15); // the shared record is unchanged
});

test.each(COUNTRIES)(
  'invoices in %s show the symbol of the currency in which cards are charged',
  (country) => {
    const style = {
      style: 'currency',
      currency: CURRENCIES[country],
      currencyDisplay: 'narrowSymbol',
    } as const;
    expect((0).toLocaleString('en', style)).toBe(`${getCurrencySymbol(country)}0.00`);
  },
);
