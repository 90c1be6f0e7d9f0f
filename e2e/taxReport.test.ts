import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, shownShare, untilSheetsSettled } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { bookkeepingBusiness, type BookkeepingBusiness } from './support/bookkeepingBusiness.ts';
import { amountOf, openTax } from './support/taxScreen.ts';

const demo = freshDemo();

/** Opens the tax screen on the last ten days. */
async function openTenDays(phone: Phone, { days }: BookkeepingBusiness): Promise<void> {
  await openTax(phone);
  await button(phone, /^Period: This year/).tap();
  await sheet(phone).getByRole('radio', { name: 'Custom dates' }).tap();
  await enter(phone.getByLabel('First date'), days.date(-9));
  await enter(phone.getByLabel('Last date'), days.date(0));
  await sees(phone, /^Income received/);
  await sees(phone, 'Net GST · to pay'); // until then the screen grows
}

test('an owner reads the last ten days, and hands their profit and loss on', async () => {
  const rita = await bookkeepingBusiness(demo);
  const phone = await rita.phoneOf('Rita');
  await openTenDays(phone, rita);
  const figures = {
    'Income received, excluding collected tax, before refunds': '$350.00',
    'GST COLLECTED': '$33.00',
    'Card fees (Tavrel payments)': '$-5.00',
    'Refunds made (ex GST)': '$-20.00',
    Expenses: '$-42.00',
    'Crew pay (estimated from timesheets)': '$-60.00',
    'Net profit (before income tax)': '$223.00',
  };
  for (const [label, amount] of Object.entries(figures)) expect(await amountOf(phone, label)).toBe(amount);

  await button(phone, 'Export').tap();
  const [download] = await Promise.all([
    phone.waitForEvent('download'),
    button(sheet(phone), 'Profit and loss').tap(),
  ]);
  expect(download.suggestedFilename()).toBe(
    `Tavrel_PnL_Rita_s_Gardens_${rita.days.date(-9)}_to_${rita.days.date(0)}.csv`,
  );
  const lines = (await readFile(await download.path(), 'utf8')).split('\n');
  expect(lines).toContain("'=Odd,,-12.00");
  expect(lines).toContain('Net profit (before income tax),,,223.00');
});

test('the PDF for the accountant has the statement alone', async () => {
  const rita = await bookkeepingBusiness(demo);
  const phone = await rita.phoneOf('Rita');
  // Replaces the browser's dialog. Each frame prints its own page.
  await phone.addInitScript(() => (window.print = () => console.log(document.body.innerText)));
  await phone.goto(`${addressOf('app')}/?gallery`);
  await button(phone, 'Tax snapshot').tap();
  const [page] = await Promise.all([
    phone.waitForEvent('console', (message) => message.text().startsWith('Profit & loss')),
    button(sheet(phone), 'PDF for accountant').tap(),
  ]);
  expect(page.text()).toMatch(/Income received \(ex GST\)\s+\$\d/);
  expect(page.text()).toMatch(/A worksheet for your accountant, not a tax return\.$/);
});

test('an office member without the right to see pay gets no profit, and can’t invite an accountant', async () => {
  const rita = await bookkeepingBusiness(demo);
  const phone = await rita.phoneOf('Olu');
  await openTenDays(phone, rita);
  expect(await amountOf(phone, 'Expenses')).toBe('$-42.00');
  expect(await phone.getByText(/^(Crew pay|Net profit)/).count()).toBe(0);

  await button(phone, 'Export').tap();
  await button(sheet(phone), 'Profit and loss').tap();
  const refusal = phone.getByText("Couldn't export the complete report. Try again.");
  await expect.poll(() => shownShare(refusal)).toBe(1); // it stands below the last button
  await untilSheetsSettled(phone);
  await button(phone, 'Invite accountant').tap();
  await sees(sheet(phone), 'The business owner can invite an accountant.');
});

test('a lodged activity statement tells what changed since', async () => {
  const rita = await bookkeepingBusiness(demo);
  const phone = await rita.phoneOf('Rita');
  await fromMenu(phone, 'Expenses'); // stays open below the report, to which "Back" returns all the same
  await openTenDays(phone, rita);
  const figures = {
    'G1 Total sales (includes GST)': '$363',
    '1A GST on sales': '$33',
    '1B GST on purchases': '$3',
    'Net GST · to pay': '$30',
  };
  for (const [label, amount] of Object.entries(figures)) expect(await amountOf(phone, label)).toBe(amount);

  await button(phone, 'Mark as lodged').tap();
  await button(sheet(phone), 'Mark as lodged').tap();
  await sees(phone, 'No change since lodgement.');
  await button(phone, 'See expenses').tap();
  await sees(phone, '=Odd');
  await rita.add('expenses', [
    {
      user_id: rita.ids.Rita,
      date_incurred: rita.days.date(0),
      amount: 110,
      gst_amount: 10,
      gst_code: 'gst',
      gst_included: true,
    },
  ]);
  await phone.goBack();
  await sees(phone, 'Since lodgement: 1B +$10 · Net GST -$10 · G11 +$110');
});

test('a share to set aside that could not be sent reaches the other phone later', async () => {
  const rita = await bookkeepingBusiness(demo);
  const phone = await rita.phoneOf('Rita');
  await openTax(phone);
  const settings = { method: 'POST', path: '/rest/v1/tax_set_aside_settings' };
  const refusal = demo.backend.faults.next(settings, { status: 500, body: {} }, { times: Infinity });
  await sees(phone, 'Net GST · to pay'); // until then the screen grows, and moves the button from under the finger
  await button(phone, /^Tax set-aside: choose your %/).tap();
  await enter(phone.getByLabel('Your set-aside %'), '20');
  await button(phone, 'Save').tap();
  // 20 % of the profit of 223
  await sees(phone, '$44.60');
  expect(await rita.query('select from tax_set_aside_settings where business_id = $1')).toHaveLength(0);

  refusal.release();
  await phone.reload();
  await openTax(phone);
  await sees(phone, /^Tax set-aside at your 20%/);
  await expect
    .poll(() => rita.query('select from tax_set_aside_settings where business_id = $1'))
    .toHaveLength(1);
  const other = await rita.phoneOf('Rita');
  await openTax(other);
  await sees(other, /^Tax set-aside at your 20%/);
});
