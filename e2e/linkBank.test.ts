import { expect, test } from 'vitest';
import { linkBank, openBankSheet, refreshBanks } from './support/bankFeed.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { bookkeepingBusiness } from './support/bookkeepingBusiness.ts';

const demo = freshDemo();
let phone: Phone;

test('an owner links a bank, links it again when it breaks, and disconnects it', async () => {
  const rita = await bookkeepingBusiness(demo);
  const statusOf = async (number: number) => {
    const sql = 'select status from invoices where user_id = $1 and invoice_number = $2';
    return (await rita.query<{ status: string }>(sql, number))[0]!.status;
  };
  const { banks } = demo.backend.regions.AU;
  banks.nextHistory([{ description: 'TRANSFER T CARR INV 607', cents: 7500, day: rita.days.date(-10) }]);
  phone = await rita.phoneOf('Rita');
  await openBankSheet(phone);
  await linkBank(phone, 'Link your bank', 'Cancel');
  await linkBank(phone);
  await sees(phone, '1 transaction pulled in.');
  // The payment is from before the bank was linked, so it marks nothing paid.
  await button(sheet(phone), 'Show 1 earlier payment').waitFor();
  expect(await statusOf(607)).toBe('sent');

  banks.end(banks.accounts()[0]!.id);
  const banksCard = button(sheet(phone), 'Linked bank accounts (1)');
  await refreshBanks(phone);
  await sees(phone, 'Your bank link needs attention');
  await banksCard.tap();
  await sees(sheet(phone), 'Needs attention: reconnect this bank');
  await linkBank(phone, 'Reconnect Wattle Bank');
  // Once the bank is linked again, its card is folded up.
  await button(sheet(phone), 'Disconnect Wattle Bank').waitFor({ state: 'detached' });

  banks.post([{ description: 'FAST TRANSFER FROM K HALE INV601', cents: 16_500 }]);
  await refreshBanks(phone);
  await sees(phone, '1 transaction pulled in.');
  await expect.poll(() => statusOf(601)).toBe('paid');
  await sees(sheet(phone), '1 matched for you'); // the feed above the banks has grown
  await banksCard.tap();
  await button(sheet(phone), 'Disconnect Wattle Bank').tap();
  await button(sheet(phone), 'Disconnect').tap();
  await sees(sheet(phone), /^Wattle Bank ••\d+ {2}· {2}Disconnected just now$/);
  expect(await rita.query('select id from bank_feed_transactions where user_id = $1')).toEqual([]);
  expect(await statusOf(601)).toBe('paid');
});

test('an owner in the United States links a bank', async () => {
  phone = await demo.phoneOf('owner.us');
  await openBankSheet(phone);
  await linkBank(phone, 'Link your bank', 'Cancel');
  await linkBank(phone);
  await button(sheet(phone), 'Linked bank accounts (1)').tap();
  await sees(sheet(phone), 'Prairie Bank');
});
