import { beforeEach, expect, test } from 'vitest';
import { linkBank, openBankSheet, refreshBanks } from './support/bankFeed.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { bookkeepingBusiness, type BookkeepingBusiness } from './support/bookkeepingBusiness.ts';

const demo = freshDemo();
let rita: BookkeepingBusiness;
let phone: Phone;

const banks = () => demo.backend.regions.AU.banks;
const card = (description: string) => sheet(phone).getByRole('group', { name: description, exact: true });
const statusOf = async (number: number) =>
  (
    await rita.query<{ status: string }>(
      'select status from invoices where user_id = $1 and invoice_number = $2',
      number,
    )
  )[0]!.status;

beforeEach(async () => {
  rita = await bookkeepingBusiness(demo);
  phone = await rita.phoneOf('Rita');
  banks().nextHistory([]);
  await openBankSheet(phone);
  await linkBank(phone);
  await button(sheet(phone), 'Linked bank accounts (1)').waitFor();
});

test('a deposit that surely pays an invoice marks it paid, the others ask, and a match can be undone', async () => {
  banks().post([
    { description: 'FAST TRANSFER FROM K HALE INV601', cents: 16_500 },
    { description: 'OSKO PAYMENT TOBY', cents: 9500 },
    { description: 'OSKO P REED INV 604', cents: 9200 },
    { description: 'DIRECT CREDIT OAK STRATA', cents: 12_000 },
    { description: 'STRIPE PAYOUT', cents: 48_000 },
  ]);
  await refreshBanks(phone);
  await sees(phone, '5 transactions pulled in.');
  await sees(sheet(phone), '1 matched for you');
  await sees(sheet(phone), '3 need a yes');
  expect(await statusOf(601)).toBe('paid');
  const notices = demo.backend.regions.AU.outbox.list().filter(({ to }) => to === rita.pushToken);
  expect(notices).toHaveLength(1);

  await button(sheet(phone), 'Matched bank details and Undo').tap();
  const hale = card('FAST TRANSFER FROM K HALE INV601');
  await sees(hale, 'Matched by invoice number');
  await button(hale, 'Undo').tap();
  await button(phone.getByRole('dialog', { name: 'Undo this match?' }), 'Undo').tap();
  await sees(hale, 'Looks like Kim Hale · #601');
  expect(await statusOf(601)).toBe('sent');

  banks().post([{ description: 'FUEL STOP', cents: -4350 }]);
  await refreshBanks(phone);
  await sees(card('FUEL STOP'), '−$43.50');
  await sees(sheet(phone), '4 need a yes');
  expect(await statusOf(601)).toBe('sent');
});

test('the owner says who paid, with a bank fee or for several invoices at once', async () => {
  banks().post([
    { description: 'OSKO PAYMENT TOBY', cents: 9500 },
    { description: 'OSKO P REED INV 604', cents: 9200 },
    { description: 'DIRECT CREDIT OAK STRATA', cents: 12_000 },
  ]);
  await refreshBanks(phone);
  const whoPaid = (description: string) => button(card(description), 'Who paid?').tap();
  const radio = (name: RegExp) => sheet(phone).getByRole('radio', { name });

  await whoPaid('OSKO PAYMENT TOBY');
  await radio(/Toby Moss/).waitFor();
  await radio(/Toby Bell/).tap();
  await button(sheet(phone), 'Confirm').tap();
  await sees(phone, 'Marked paid.');
  expect([await statusOf(602), await statusOf(603)]).toEqual(['paid', 'sent']);

  await whoPaid('OSKO P REED INV 604');
  await sees(sheet(phone), '$100.00 · $8.00 short');
  await button(sheet(phone), 'Bank fee, I absorb it').tap();
  await expect.poll(() => statusOf(604)).toBe('paid');
  expect(
    await rita.query("select amount::float from expenses where user_id = $1 and category = 'bank_fees'"),
  ).toEqual([{ amount: 8 }]);

  await whoPaid('DIRECT CREDIT OAK STRATA');
  await sees(sheet(phone), 'Selected $120.00 of $120.00');
  await button(sheet(phone), 'Confirm').tap();
  await expect.poll(() => statusOf(605)).toBe('paid');
  expect(await statusOf(606)).toBe('paid');

  // A payment of several invoices can only be taken back as a whole.
  await button(sheet(phone), 'Close').tap();
  await phone.getByRole('tab', { name: /^Invoices/ }).tap();
  const strata = button(phone, /^Oak Strata.*\$70/);
  await sees(strata, 'Marked paid');
  await strata.getByText('$70').tap();
  await button(phone, 'Mark Unpaid').tap();
  await button(phone, 'Undo payment').tap();
  await sees(phone, /^One bank payment paid this invoice together with others/);
  expect(await statusOf(605)).toBe('paid');
});
