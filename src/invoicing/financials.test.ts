/*
 * Checks the amounts and dates of an invoice: the tax split, the fee as stored, whether saved
 * prices included tax, the stored items, and the issue and due dates. `figures` describes a
 * registered Australian business with tax-included prices and fees passed on, and a table row
 * overrides just what its case is about. The fee cases send the result of `figures` on through
 * `invoiceMoneyColumns`, so they cover both steps.
 */
import { expect, test } from 'vitest';
import {
  computeWizardFinancials,
  type FinancialsInput,
  type FinancialsProfile,
  inferSavedTaxInclusive,
  invoiceMoneyColumns,
  newInvoiceDates,
  toEngineItems,
} from './financials';

const cards = { stripe_onboarded: true, stripe_account_id: 'acct_1' };
const pst = { country: 'CA', custom_tax_rate: 5, secondary_tax_label: 'PST', secondary_tax_rate: 7 };
const priced = (...prices: (string | number)[]) => ({ items: prices.map((price) => ({ price })) });
const onTop = { isTaxInclusive: false };

/**
 * The spreads come last, so a case's values win over the defaults. The default prices make 110,
 * and one of them is a string: joining instead of adding would give 6050.
 */
const figures = (profile: FinancialsProfile, input: Partial<FinancialsInput> = {}) =>
  computeWizardFinancials({
    ...priced('60', 50),
    profile: { country: 'AU', is_gst_registered: true, ...profile },
    isTaxInclusive: true,
    gstFree: false,
    passFees: true,
    isQuote: false,
    ...input,
  });

// The expected figures are subtotal, first tax, second tax and total. Included tax is taken out of
// the price: 110 / 11 = 10, and 230 × 3/23 = 30. Tax on top is added: 100 at 5% and 7% makes 112.
// A second tax without a name is ignored, so 105 holds only the 5. In the last row, the client's 0
// gives 10% and not the custom 5%.
test.each([
  ['GST is an eleventh in AU', {}, {}, [100, 10, 0, 110]],
  ['and 3/23 in NZ', { country: 'NZ' }, priced(230), [200, 30, 0, 230]],
  ['VAT on top', { country: 'GB' }, { ...priced(60), ...onTop }, [60, 12, 0, 72]],
  ['VAT included', { country: 'GB' }, priced(180), [150, 30, 0, 180]],
  ['not registered', { is_gst_registered: false }, { clientTaxRate: 20, ...onTop }, [110, 0, 0, 110]],
  ['a second tax', pst, { ...priced(100), ...onTop }, [100, 5, 7, 112]],
  ['a second tax without a name', { ...pst, secondary_tax_label: '' }, priced(105), [100, 5, 0, 105]],
  ['a tax-free client pays neither', pst, { gstFree: true, ...onTop }, [110, 0, 0, 110]],
  ["the client's rate", { custom_tax_rate: 5 }, { clientTaxRate: 12.5, ...onTop }, [110, 13.75, 0, 123.75]],
  ["a client's 0 is the country's rate", { custom_tax_rate: 5 }, { clientTaxRate: 0 }, [100, 10, 0, 110]],
] as const)('tax: %s', (_case, profile, input, expected) => {
  const { subtotal, gst, secondaryTax, total } = figures(profile, input);
  expect([subtotal, gst, secondaryTax, total]).toEqual(expected);
});

test.each([{ country: 'US', custom_tax_rate: 8.25 }, pst])(
  'work that was quoted with tax included costs no more with tax on top: %o',
  (profile) => {
    // Tries each cent from 10.00 to 29.99. The quote's subtotal becomes the price of the second
    // calculation, with tax on top. At 5% and 7%, for example, 11.20 holds a net 10.00, which
    // comes back as 10.00 + 0.50 + 0.70 = 11.20. Rounding may make the second total up to 3 cents
    // lower, but not higher.
    const tooDear = Array.from({ length: 2000 }, (_, i) => 10 + i / 100).filter((price) => {
      const quote = figures(profile, { ...priced(price), isQuote: true });
      const { total } = figures(profile, { ...priced(quote.subtotal), ...onTop });
      return total > quote.total || total < quote.total - 0.03;
    });
    // Comparing with an empty list makes a failure print the prices that broke the rule.
    expect(tooDear).toEqual([]);
  },
);

// The expected figures are total, fee, net amount and whether the fee was passed on. A passed fee
// raises the total, 110 + 3.22 = 113.22, while a borne one lowers the net, 110 - 3.17 = 106.83.
// Referral credits of 2 take 1.00 off the borne fee.
test.each([
  ['passed on', cards, {}, [113.22, 3.22, 110, true]],
  ['borne', cards, { passFees: false }, [110, 3.17, 106.83, false]],
  [
    'referral credits',
    { ...cards, referral_fee_credits: 2 },
    { passFees: false },
    [110, 2.17, 107.83, false],
  ],
  ['a saved bank account', cards, { passFees: false, authorityBrand: 'payto' }, [110, 1.9, 108.1, false]],
  ['cards are off', { ...cards, card_payments_disabled: true }, {}, [111.92, 1.92, 110, true]],
  ['online payments are off', { ...cards, online_payments_disabled: true }, {}, [110, 0, 110, false]],
  ['nothing to pay', cards, priced(0), [0, 0, 0, true]],
  ['a quote has none, and its net amount is before tax', cards, { isQuote: true }, [110, 0, 100, false]],
] as const)('the fee as it is stored: %s', (_case, profile, input, expected) => {
  // The quote's row alone has an `isQuote` key, so its presence is enough to set the flag.
  const row = invoiceMoneyColumns(figures(profile, input), 'isQuote' in input);
  expect([row.total_amount, row.stripe_fee, row.net_amount, row.fees_passed]).toEqual(expected);
});

// The prices make 110 and the tax is 10, so a total near 110 means included, and 120, or 127 with
// the second tax of 7, means on top. With a passed fee, the net amount of 110 decides instead of
// 113.22. The answer is null when the total fits neither reading, when there is no tax to tell
// them apart, or when there are no items.
test.each([
  [{ total_amount: 110.01 }, true],
  [{ total_amount: 120 }, false],
  [{ total_amount: 127, secondary_tax_amount: 7 }, false],
  [{ total_amount: 113.22, net_amount: 110, fees_passed: true }, true],
  [{ total_amount: 115 }, null],
  [{ total_amount: 110, gst_amount: 0 }, null],
  [{ total_amount: 110, items: null }, null],
])('prices of 110 with a tax of 10 and %j included it: %s', (row, expected) => {
  expect(inferSavedTaxInclusive({ ...priced(60, '50'), gst_amount: 10, ...row })).toBe(expected);
});

test('items are stored with their prices as numbers, and only with the details that apply', () => {
  const hours = {
    description: 'Weeding',
    quantity: 2,
    unit: 'H',
    unit_price: 30,
    source_job_id: 'j',
  } as const;
  const bundle = { description: '4 visits', prepaid_visits: 4, price_per_visit: 50, service_type: 'Mowing' };
  // Zero prepaid visits make the last item an ordinary one, so it loses its `service_type` too.
  // `toEqual` ignores keys whose value is undefined.
  expect(
    toEngineItems([
      { ...hours, price: '60' },
      { ...bundle, price: '200' },
      { description: 'Mowing', price: '$1,250.50', prepaid_visits: 0, service_type: 'Mowing' },
    ]),
  ).toEqual([
    { ...hours, price: 60 },
    { ...bundle, price: 200 },
    { description: 'Mowing', price: 1250.5 },
  ]);
});

// 20:00Z on 31 March is already 07:00 on 1 April in Sydney. A zone of `UTC` gives way to the
// country's when there is one, and stays UTC without it.
test.each([
  ['Australia/Sydney', 'AU', '2026-03-31T20:00Z', '2026-04-01', '2026-04-08'],
  ['UTC', 'AU', '2026-03-31T20:00Z', '2026-04-01', '2026-04-08'],
  ['UTC', null, '2026-03-31T20:00Z', '2026-03-31', '2026-04-07'],
  // The clocks change on the due day, so 7 × 24 hours would reach the day after.
  ['America/Denver', 'US', '2026-03-02T06:30Z', '2026-03-01', '2026-03-08'],
])('an invoice made in %s (%s) at %s', (zone, country, at, issue_date, due_date) => {
  expect(newInvoiceDates(zone, country, new Date(at))).toEqual({ issue_date, due_date });
});
