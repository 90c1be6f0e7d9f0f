/*
 * Checks how typed tax rates are read, and that unedited tax fields stay out of the update.
 */
import { expect, test } from 'vitest';
import { formOf } from './load';
import { dirtyTaxProfilePatch } from './save';

test.each([
  ['7.5%', 7.5],
  ['12,5', 12.5],
  ['9,975', 9.975],
  ['30.5', null],
  ['0', null],
  ['', null],
])('of the tax fields only the edited one is written: a rate of "%s" as %s', (typed, custom_tax_rate) => {
  // `business_abn` is filled but not named as edited; "phone" is named but no tax column.
  const form = { ...formOf({}), custom_tax_rate: typed, business_abn: '51 824 753 556' };
  expect(dirtyTaxProfilePatch(form, ['custom_tax_rate', 'phone'])).toEqual({ custom_tax_rate });
});
