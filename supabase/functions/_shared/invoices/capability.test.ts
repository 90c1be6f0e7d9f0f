import { expect, test } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { getInvoicingCapability } from './capability.ts';

const backend = freshBackend();

const nothing = {
  country: 'AU',
  stripe_onboarded: false,
  stripe_account_id: null,
  online_payments_disabled: false,
  show_bank_on_invoices: false,
  bank_bsb: null,
  bank_account: null,
  pay_id: null,
  payment_instructions: null,
};
const card = { stripe_onboarded: true, stripe_account_id: 'acct_1' };
const bank = { show_bank_on_invoices: true, bank_bsb: '064-000', bank_account: '4821' };
const cash = { payment_instructions: { cash: { on: true } } };

test.each([
  ['nothing', {}, 'none'],
  ['all ways: the card comes first', { ...card, ...bank, ...cash }, 'stripe'],
  ['a card account that was never finished', { ...card, stripe_onboarded: false }, 'none'],
  ['no account', { ...card, stripe_account_id: '' }, 'none'],
  ['online payments switched off', { ...card, ...bank, online_payments_disabled: true }, 'bank'],
  ['bank details without a branch', { ...bank, bank_bsb: ' ' }, 'none'],
  ['an account in New Zealand, which names its branch', { ...bank, bank_bsb: null, country: 'NZ' }, 'bank'],
  ['bank details that invoices do not show', { ...bank, show_bank_on_invoices: false }, 'none'],
  ['a PayID alone', { pay_id: 'jess@field.example', bank_bsb: '064-000' }, 'bank'],
  ['a PayID outside Australia', { pay_id: 'jess@field.example', country: 'NZ' }, 'none'],
  [
    'a PayID beside an account that invoices do not show',
    { ...bank, show_bank_on_invoices: false, pay_id: 'jess@field.example' },
    'none',
  ],
  ['cash', cash, 'outside'],
  ['instructions as text', { payment_instructions: '"{\\"cash\\":{\\"on\\":true}}"' }, 'outside'],
  ['text that is none', { payment_instructions: 'cash' }, 'none'],
  ['a blank address', { payment_instructions: { zelle: { on: true, to: ' ' } } }, 'none'],
  ['a handle', { payment_instructions: { venmo: { on: true, handle: '@jess' } } }, 'outside'],
  ['a switch that is only text', { payment_instructions: { check: { on: 'true' } } }, 'none'],
] as const)('%s, for the database too', async (_case, profile, primary) => {
  const settings = { ...nothing, ...profile };
  const capable = primary !== 'none';
  expect(getInvoicingCapability(settings)).toMatchObject({ primary, capable });
  const { rows } = await backend.regions.AU.db.query(
    'select private.can_be_paid(json_populate_record(null::profiles, $1)) is true as capable',
    [JSON.stringify(settings)],
  );
  expect(rows).toEqual([{ capable }]);
});
