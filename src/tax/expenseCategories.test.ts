/*
 * Checks which categories each country offers, the tax lines and advice they print, the tax held
 * in an amount, and the GST default of each category. Most tests call the pure functions with a
 * table of cases. The last one goes through a test database, to check that accepting a receipt
 * there leads to the same GST choice as the function that gives the defaults.
 */
import { expect, test } from 'vitest';
import { CATEGORIES as READ_FROM_RECEIPTS } from '../../supabase/functions/_shared/receipts/fields';
import { freshBackend } from '../../tests/support/backend';
import { setBusiness } from '../../tests/support/cards';
import { anExpense } from '../../tests/support/records';
import {
  defaultGstCodeForCategory,
  EXPENSE_CATEGORY_KEYS,
  formatTaxLine,
  formatTaxLineForExport,
  getExpenseCategories,
  getTaxLine,
  gstShare,
  isExpenseCategoryKey,
} from './expenseCategories';

const backend = freshBackend();

// 'Uk' covers both the alias for GB and mixed case. NZ and an undefined country fall back to
// Australia's list, which is the US list of 23 less meals.
test.each([
  ['US', 23],
  ['AU', 22],
  ['Uk', 22],
  ['NZ', 22],
  [undefined, 22],
])('%s: %i categories, business meals only with a tax line for them', (country, count) => {
  expect(getExpenseCategories(country)).toHaveLength(count);
  expect(isExpenseCategoryKey('meals', country)).toBe(country === 'US');
  expect(isExpenseCategoryKey('supplies', country)).toBe(true);
});

// 'constructor' is a property that plain objects inherit, so a bare property lookup would wrongly
// find it.
test.each(['not_business', 'constructor', '', null, 7])('%j is no category', (value) => {
  expect(isExpenseCategoryKey(value, 'US')).toBe(false);
});

test.each([
  ['supplies', 'US', 'Line 22: Supplies', ''],
  ['supplies', 'AU', 'All other expenses', ''],
  ['supplies', 'uk', 'Cost of goods bought for resale or goods used', ''],
  [
    'vehicle',
    'US',
    'Line 9: Car and truck expenses',
    ' (Actual expense method only. Not claimable on top of the standard mileage rate.)',
  ],
  [
    'equipment',
    'AU',
    'Depreciation expenses',
    ' (Capital purchase: may need depreciation or a write-off, ask your accountant Instant asset write-off if eligible.)',
  ],
  [
    'equipment',
    'GB',
    'Capital allowances (not an expense box)',
    ' (Capital purchase: may need depreciation or a write-off, ask your accountant)',
  ],
  ['supplies', 'NZ', '', ''],
  ['meals', 'AU', '', ''],
  ['not_business', 'US', '', ''],
  [null, 'US', '', ''],
])('the tax line of %s in %s', (key, country, line, advice) => {
  // The same line is formatted twice: the short form must leave out the advice that the export
  // adds. For equipment in AU, the general capital advice precedes the line's own note.
  expect(formatTaxLine(getTaxLine(key, country))).toBe(line);
  expect(formatTaxLineForExport(getTaxLine(key, country))).toBe(line + advice);
});

// The tax is amount × rate / (1 + rate), rounded to cents: 100 × 0.1 / 1.1 = 9.09. For 0.05 it is
// under half a cent, so 0. Amounts that are negative or not finite hold no tax.
test.each([
  [110, 0.1, 10],
  [100, 0.1, 9.09],
  [120, 0.2, 20],
  [10, 0.15, 1.3],
  [0.05, 0.1, 0],
  [-20, 0.1, 0],
  [100, 0, 0],
  [Number.NaN, 0.1, 0],
  [Infinity, 0.1, 0],
])('%d at a rate of %d holds %d of tax', (amount, rate, tax) => {
  expect(gstShare(amount, rate)).toBe(tax);
});

test('receipts are read with the same categories', () => {
  // Arrays are compared in order, so the two lists must also agree on the sequence of keys.
  expect(READ_FROM_RECEIPTS).toEqual(EXPENSE_CATEGORY_KEYS);
});

test.each([
  ['AU', 'gst'],
  ['NZ', 'gst'],
  ['GB', 'gst_free'],
  ['CA', 'gst_free'],
] as const)('in %s, an accepted receipt has tax where the form would say so', async (country, insurance) => {
  expect(defaultGstCodeForCategory('insurance', country)).toBe(insurance);
  await setBusiness(backend, { is_gst_registered: true, country });
  // Each receipt starts without tax or a code, so a `gst_included` that is true later can only
  // have been set on the way through the database.
  const receipt = { needs_review: true, gst_included: false, gst_code: null, gst_amount: null };
  await backend.insert(
    'expenses',
    EXPENSE_CATEGORY_KEYS.map((category) => anExpense({ category, ...receipt })),
  );
  // The statement changes `needs_review` alone. What it returns for `gst_included` therefore shows
  // what the database itself decided on acceptance.
  const { rows } = await backend.regions.AU.db.query(
    'update expenses set needs_review = false where needs_review returning category, gst_included',
  );
  const taxed = rows.filter(({ gst_included }) => gst_included).map(({ category }) => category);
  expect(taxed).toEqual(
    EXPENSE_CATEGORY_KEYS.filter((key) => defaultGstCodeForCategory(key, country) === 'gst'),
  );
});
