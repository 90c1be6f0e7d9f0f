/*
 * Checks how a business's profile is turned into the payment part of an invoice, and how edits to
 * that part are saved. The first table runs the rail functions on plain objects and needs no
 * backend. The later tests write to the owner's row in the test backend and read it again with
 * `fetchBusiness`, so they depend on what is stored and not on what a save returns.
 */
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { fetchBusiness } from '@/core/business';
import { saveBankForInvoices, savePaymentInstructions } from './howToPayData';
import { invoicePaymentRail, needsInvoicePaymentSetup } from './rail';

const backend = freshBackend();
const phone = freshPhone(backend);
const business = people.owner.id;

const cash = { payment_instructions: { cash: { on: true } } };
const cards = { stripe_onboarded: true, stripe_account_id: 'acct' };
const bank = { bank_name: 'Old Bank', bank_bsb: '062000', bank_account: '1234' };

// Cash instructions count in the US alone, so the AU row has no way to be paid. Bank details count
// once they are shown, and a blank account leaves them incomplete. A PayID is enough without
// `show_bank_on_invoices`.
test.each([
  [{ ...cash, country: 'US' }, false],
  [{ ...cash, country: 'AU' }, true],
  [cards, false],
  [{ ...cards, online_payments_disabled: true }, true],
  [{ ...bank, show_bank_on_invoices: true }, false],
  [{ ...bank, show_bank_on_invoices: true, bank_account: ' ' }, true],
  [bank, true],
  [{ pay_id: '0491 570 006', country: 'AU' }, false],
])('with %j the owner has to say how clients pay: %s', (profile, needed) => {
  expect(needsInvoicePaymentSetup(invoicePaymentRail(profile, true))).toBe(needed);
  // The same profile never asks anything of somebody who isn't the owner, even where `needed` is
  // true.
  expect(needsInvoicePaymentSetup(invoicePaymentRail(profile, false))).toBe(false);
});

test.each([
  ['hidden, a name typed', false, { bankName: ' New ' }, { bank_name: 'New' }, false],
  [
    'hidden, an account typed',
    false,
    { branch: '1', account: '2' },
    { bank_bsb: '1', bank_account: '2' },
    true,
  ],
  ['shown, a name typed', true, { bankName: 'New' }, { bank_name: 'New' }, true],
  ['shown, the account cleared', true, { account: '' }, { bank_account: null }, false],
])('bank details %s: the rest stays', async (_case, wasShown, typed, changed, isShown) => {
  const owner = await backend.clientFor('owner');
  await owner
    .from('profiles')
    .update({ ...bank, show_bank_on_invoices: wasShown })
    .eq('id', business)
    .throwOnError();
  // With hidden details, `opened` has empty texts although "Old Bank" is stored. The save gets it
  // beside the edited copy, so a field left empty can be told from one that was cleared.
  const opened = invoicePaymentRail(await fetchBusiness(business), true).bank;
  await saveBankForInvoices(business, opened, { ...opened, ...typed });
  // `changed` comes after `bank`, so a column that wasn't typed in must still have its old value.
  // In the first case the account stays "1234" and stays hidden.
  expect(await fetchBusiness(business)).toMatchObject({
    ...bank,
    ...changed,
    show_bank_on_invoices: isShown,
  });
});

test('instructions are stored tidied, and a save that the backend ignores fails', async () => {
  await savePaymentInstructions(business, { cash: { on: true } });
  // This save doesn't mention cash, yet cash is still there at the end: a save adds to the stored
  // methods.
  await savePaymentInstructions(business, { cash_app: { on: true, tag: '$jess ' } });
  await phone.signIn('office');
  // PGRST116 is PostgREST's code for a result that isn't exactly one row. Without it, an update
  // that changed nothing would pass for a success.
  await expect(savePaymentInstructions(business, {})).rejects.toMatchObject({ code: 'PGRST116' });
  expect((await fetchBusiness(business)).payment_instructions).toEqual({
    v: 1,
    cash: { on: true },
    cash_app: { on: true, tag: 'jess' },
  });
});
