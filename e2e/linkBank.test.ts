import { beforeEach, expect, test } from 'vitest';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { ritasBusiness, type RitasBusiness } from './support/ritasBusiness.ts';

const demo = freshDemo();
let rita: RitasBusiness;
let phone: Phone;

beforeEach(async () => {
  rita = await ritasBusiness(demo);
  phone = await rita.phoneOf('Rita');
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
});

/** Answers the bank's own page. The app closes it. */
async function link(label: string, choice: string): Promise<void> {
  const [page] = await Promise.all([phone.waitForEvent('popup'), button(sheet(phone), label).tap()]);
  const closed = page.waitForEvent('close');
  await page.getByRole('button', { name: choice, exact: true }).dispatchEvent('click');
  await closed;
}

const statusOf = async (number: number) =>
  (
    await rita.query<{ status: string }>(
      'select status from invoices where user_id = $1 and invoice_number = $2',
      number,
    )
  )[0]!.status;
const lines = () => rita.query('select * from bank_feed_transactions where user_id = $1');

test('an owner links a bank, links it again when it breaks, and disconnects it', async () => {
  const { banks } = demo.backend.regions.AU;
  banks.nextHistory([{ description: 'TRANSFER T CARR INV 607', cents: 7500, day: rita.days.date(-10) }]);
  await button(phone, /^Bank payments/).tap();
  await link('Link your bank', 'Cancel');
  await link('Link your bank', 'Approve');
  await sees(phone, '1 transaction pulled in.');
  // From before the bank was linked, so it marks nothing paid.
  await button(sheet(phone), 'Show 1 earlier payment').waitFor();
  expect(await statusOf(607)).toBe('sent');

  banks.end(banks.accounts()[0]!.id);
  const banksCard = button(sheet(phone), 'Linked bank accounts (1)');
  await banksCard.tap();
  await button(sheet(phone), 'Refresh').last().tap();
  await sees(phone, 'Your bank link needs attention');
  await banksCard.tap();
  await sees(sheet(phone), 'Needs attention: reconnect this bank');
  await link('Reconnect Wattle Bank', 'Approve');
  await sees(phone, /^Bank payments/);

  banks.post([{ description: 'FAST TRANSFER FROM K HALE INV601', cents: 16_500 }]);
  await banksCard.tap();
  await button(sheet(phone), 'Refresh').last().tap();
  await sees(phone, '1 transaction pulled in.');
  await expect.poll(() => statusOf(601)).toBe('paid');
  await banksCard.tap();
  await button(sheet(phone), 'Disconnect Wattle Bank').tap();
  await button(sheet(phone), 'Disconnect').tap();
  await sees(sheet(phone), /^Wattle Bank ••\d+ {2}· {2}Disconnected just now$/);
  expect(await lines()).toEqual([]);
  expect(await statusOf(601)).toBe('paid');
});
