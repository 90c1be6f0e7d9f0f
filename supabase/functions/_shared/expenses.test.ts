/*
 * Checks the tax that a business can claim back on an expense, first worked out from the amount
 * alone, then with the code and the tax stored on the expense. Both tests also expect 0 for a
 * business that isn't registered.
 */
import { expect, test } from 'vitest';
import { getTaxConfig } from './tax.ts';
import { anExpense } from '../../../tests/support/records.ts';
import { claimableExpenseTax, expenseClaimableTax } from './expenses.ts';

// The amounts already contain the tax: 120 in GB is 100 plus 20.
test.each([
  ['AU', 110, 10],
  ['GB', 120, 20],
  ['NZ', 115, 15],
  ['US', 110, 0],
])('in %s, %i on a receipt holds %i of tax to claim', (country, amount, tax) => {
  expect(claimableExpenseTax(amount, true, getTaxConfig(country), true)).toBeCloseTo(tax, 10);
  expect(claimableExpenseTax(amount, true, getTaxConfig(country), false)).toBe(0);
  expect(claimableExpenseTax(amount, false, getTaxConfig(country), true)).toBe(0);
});

// An amount of 11 holds 1 of tax, so 0.5 can only be the typed figure. A typed 15 is cut to 11.
test.each([
  ['as typed', { gst_code: 'gst', gst_amount: 0.5 }, 0.5],
  ['never more than the amount', { gst_code: 'gst', gst_amount: 15 }, 11],
  ['never below 0', { gst_code: 'gst', gst_amount: -3 }, 0],
  ['none with another code', { gst_code: 'gst_free', gst_amount: 1 }, 0],
  ['worked out where it was not typed', { gst_code: 'gst', gst_amount: null }, 1],
  ['of an older expense, by its switch', { gst_code: null, gst_amount: null }, 1],
  ['none where the switch is off', { gst_code: null, gst_included: false }, 0],
])('the tax in an expense of 11 counts %s', (_case, fields, tax) => {
  const expense = anExpense({ amount: 11, ...fields });
  expect(expenseClaimableTax(expense, getTaxConfig('AU'), true)).toBeCloseTo(tax, 10);
  expect(expenseClaimableTax(expense, getTaxConfig('AU'), false)).toBe(0);
});
