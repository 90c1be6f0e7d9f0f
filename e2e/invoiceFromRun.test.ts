import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../local/rows.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet, untilSheetsSettled } from './support/fingers.ts';
import { card, tab } from './support/home.ts';
import {
  catchText,
  setUpGst,
  EMAIL,
  finish,
  invoiceWizard,
  sendButton,
  sendBy,
  takeCards,
} from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';
import { confirm, pickSamOn, tap } from './support/wizard.ts';

const demo = freshDemo();
let sam: UsualBusiness;

beforeEach(async () => {
  sam = await usualBusiness(demo);
});

const documentsOf = (client: string) =>
  sam.query<Row<'invoices'>>(
    'select * from invoices where user_id = $1 and client_id = $2',
    sam.clientId(client),
  );

const mails = () => demo.backend.regions.AU.outbox.list();

async function invoice(phone: Phone, client: string): Promise<void> {
  await button(card(phone, client), 'Invoice').tap();
  await sendButton(phone).waitFor();
}

test('the first invoice asks about tax, keeps hidden bank details, and tells of the reminders', async () => {
  await sam.query(
    `update profiles set bank_bsb = '062-000', bank_account = '12345678', show_bank_on_invoices = false where id = $1`,
  );
  const phone = await sam.phoneOf('Sam');
  const wizard = invoiceWizard(phone);
  await button(card(phone, 'Lee'), 'Invoice').tap();
  await phone.getByRole('radio', { name: /^No, I don’t charge/ }).tap();
  await button(wizard, 'Save and continue').tap();
  await enter(wizard.getByRole('textbox', { name: 'Bank Name' }), 'Harbour Bank');

  const [page] = await Promise.all([phone.waitForEvent('popup'), button(wizard, 'Add card payments').tap()]);
  await page.close();
  expect(await wizard.getByRole('textbox', { name: 'Bank Name' }).inputValue()).toBe('Harbour Bank');
  await button(wizard, 'Close').tap();
  await button(phone, 'Keep editing').tap();

  await sam.query(`update invoices set status = 'void' where user_id = $1`);
  await sendBy(phone, EMAIL);
  await sees(phone, 'No payment details on this invoice');
  await button(phone, 'Continue').tap();
  await sees(wizard, 'Reminders will start once your invoices say how to pay.');
  expect(await sam.query('select bank_name, bank_bsb, bank_account from profiles where id = $1')).toEqual([
    { bank_name: 'Harbour Bank', bank_bsb: '062-000', bank_account: '12345678' },
  ]);

  await button(wizard, 'Book Them In').tap();
  await button(phone, 'Client: Lee').waitFor();
  expect(await phone.getByRole('textbox', { name: 'Duration' }).inputValue()).toBe('30');
  await tap(phone, 'Next');
  await tap(phone, 'Find slot');
  await pickSamOn(phone, sam.days.date(2));
  await confirm(phone);
  await sees(phone, /^Booked for /);
});

test('a first invoice leads to the timing of its reminders, and from there back home', async () => {
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  await invoice(phone, 'Lee');
  await sam.query(`update invoices set status = 'void' where user_id = $1`);
  await sendBy(phone, EMAIL);
  await button(invoiceWizard(phone), 'Change the timing').tap();
  await phone.getByRole('radio', { name: /^Gentle/ }).tap();
  await phone.goBack();
  await phone.getByRole('heading', { name: 'Settings' }).waitFor();
  await phone.goBack();
  await card(phone, 'Nora').waitFor();
  await expect
    .poll(() => sam.query('select reminder_cadence from profiles where id = $1'))
    .toEqual([{ reminder_cadence: 'gentle' }]);
});

test('an invoice waits on its review while there is no signal, and then goes by e-mail', async () => {
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  await invoice(phone, 'Lee');
  await phone.setOnline(false);
  await sendBy(phone, EMAIL);
  await sees(phone, /check your connection/i);
  await sendButton(phone).waitFor();
  expect(await documentsOf('Lee')).toEqual([]);

  await phone.setOnline(true);
  await sendBy(phone, EMAIL, { remember: true });
  await finish(phone, 'Invoice Sent!');
  expect(await documentsOf('Lee')).toMatchObject([
    { status: 'sent', sent_via: 'email', total_amount: '120.00' },
  ]);
  expect(mails()).toMatchObject([{ to: 'lee@clients.example' }]);
  expect(
    await sam.query(`select name from clients where user_id = $1 and invoice_delivery = 'email'`),
  ).toEqual([{ name: 'Lee' }]);
});

test('an invoice that is edited or closed while its send waits on a weak signal does not go out', async () => {
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  const wizard = invoiceWizard(phone);
  await invoice(phone, 'Lee');
  demo.backend.faults.next({ method: 'PATCH', path: '/rest/v1/clients' }, 'stall', { times: Infinity });
  // The app's time limits run out only when the test says so.
  async function waitingSend(meanwhile: () => Promise<void>): Promise<void> {
    await sendButton(phone).tap({ trial: true });
    await phone.clock.pauseAt((await phone.evaluate(() => Date.now())) + 5000);
    await sendButton(phone).tap();
    await meanwhile();
    await phone.clock.runFor(5000);
    await phone.clock.resume();
  }
  await button(wizard, 'Change how this is sent').tap();
  await untilSheetsSettled(phone);
  await sheet(phone).getByRole('checkbox').tap();
  await phone.keyboard.press('Escape');
  await phone.getByRole('checkbox').waitFor({ state: 'detached' });

  await waitingSend(async () => {
    await button(wizard, /^Edit price/).tap();
    await wizard.getByLabel('PRICE ($)').fill('1');
  });
  await wizard.getByText('SEND INVOICE · $1.00').waitFor();
  await waitingSend(async () => {
    await button(wizard, 'Close').tap();
    await button(phone, 'Discard').waitFor();
    await phone.clock.runFor(1000); // a question takes no taps at first
    await button(phone, 'Discard').tap();
  });

  await wizard.waitFor({ state: 'detached' });
  await invoice(phone, 'Pia');
  await sendBy(phone, EMAIL);
  await finish(phone, 'Invoice Sent!');
  expect(await documentsOf('Lee')).toEqual([]);
});

test('the done step leads on to moving the client’s next visit', async () => {
  await takeCards(sam);
  const visit = { user_id: sam.ids.Sam, client_id: sam.clientId('Lee'), service_type: 'Hedging' };
  await sam.add('jobs', [{ ...visit, price: 120, scheduled_date: sam.days.date(9) }]);
  const phone = await sam.phoneOf('Sam');
  await invoice(phone, 'Lee');
  await sendBy(phone, EMAIL);
  await button(invoiceWizard(phone), 'Reschedule').tap();
  await sees(phone, 'Reschedule job');
  await sees(phone, 'Client: Lee');
});

test('invoices go by link and by text, and each opens afresh', async () => {
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  await phone.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await invoice(phone, 'Pia');
  await sendBy(phone, /^Share/);
  await finish(phone, 'Invoice link ready to share');
  const [shared] = await documentsOf('Pia');
  expect(await phone.evaluate(() => navigator.clipboard.readText())).toContain(
    `/invoice?t=${shared!.share_token}`,
  );

  const text = await catchText(phone);
  await invoice(phone, 'Omar');
  await sendBy(phone, /^SMS/);
  await sees(invoiceWizard(phone), 'Invoice ready in your messages');
  const [texted] = await documentsOf('Omar');
  expect(texted).toMatchObject({ status: 'sent', total_amount: '180.00' });
  expect(await text.link).toMatch(
    new RegExp(`^sms:0412555104\\?body=.*/invoice\\?t=${texted!.share_token}`, 's'),
  );
  expect(mails()).toEqual([]);
});

test('a saved card is charged, above its limit only after a warning', async () => {
  await takeCards(sam);
  const client_id = sam.clientId('Omar');
  await sam.query('update clients set autopay_limit = 120 where user_id = $1 and id = $2', client_id);
  await sam.add('payment_authorities', [
    {
      merchant_id: sam.ids.Sam,
      client_id,
      platform_customer_id: 'cus_omar',
      platform_payment_method_id: 'pm_omar',
    },
  ]);
  const phone = await sam.phoneOf('Sam');
  const wizard = invoiceWizard(phone);
  const agree = () => button(phone.getByRole('dialog', { name: 'Confirm Charge' }), 'Charge').tap();
  await button(card(phone, 'Omar'), /^done$/i).tap();
  await tab(phone, /^Completed/).tap();
  await button(card(phone, 'Omar'), /^Charge/).tap();
  await button(wizard, 'CHARGE CARD · $180.00').tap();
  await agree();
  await sees(wizard, 'Amount ($180.00) exceeds your auto-pay limit ($120.00).');
  await button(wizard, 'Cancel').tap();
  await sendButton(phone).tap();
  await agree();
  await button(wizard, 'CHARGE ANYWAY').tap();
  await agree();

  await sees(phone, 'Invoice Paid');
  expect(await documentsOf('Omar')).toMatchObject([{ status: 'paid', total_amount: '180.00' }]);
  expect(demo.backend.regions.AU.cards.payments()).toMatchObject([{ amount: 18_000 }]);
  await expect
    .poll(() =>
      sam.query('select status, payment_status from jobs where user_id = $1 and client_id = $2', client_id),
    )
    .toEqual([{ status: 'completed', payment_status: 'paid' }]);
});

test('a site visit ends in its quote, and the first one asks about tax', async () => {
  const quoteId = randomUUID();
  const client_id = sam.clientId('Lee');
  const items = [{ id: 'primary', description: 'Deck wash', price: 400 }];
  const amounts = { total_amount: 400, net_amount: 400 };
  await sam.add('invoices', [
    {
      id: quoteId,
      user_id: sam.ids.Sam,
      client_id,
      type: 'quote',
      status: 'draft',
      invoice_number: 1101,
      items,
      ...amounts,
    },
  ]);
  await sam.query(
    'update jobs set quote_visit_id = $2, price = 0 where user_id = $1 and client_id = $3',
    quoteId,
    client_id,
  );
  const phone = await sam.phoneOf('Sam');
  const wizard = invoiceWizard(phone);
  await button(card(phone, 'Lee'), /^done$/i).tap();
  await button(sheet(phone), 'Finish the quote').tap();
  await wizard.getByRole('radio', { name: /^No/ }).tap();
  await button(wizard, 'Save and continue').tap();
  await sees(wizard, /^Edit Quote · /);
  await button(wizard, /^REVIEW/i).tap();
  await wizard.getByText('14 days').tap();
  await sendBy(phone, EMAIL);
  await finish(phone, 'Quote Sent!');
  expect(await documentsOf('Lee')).toMatchObject([{ id: quoteId, status: 'sent', valid_days: 14 }]);
  expect(mails()).toHaveLength(1);
});

test('a remark of the crew is in view before the invoice can go out, however long that is', async () => {
  await setUpGst(sam);
  const extras = Array.from({ length: 9 }, (_, index) => ({ description: `Extra ${index}`, price: 5 }));
  await sam.query(
    `update jobs set notes = 'Dogs are out today', extra_items = $2 where user_id = $1`,
    JSON.stringify(extras),
  );
  const phone = await sam.phoneOf('Sam');
  await invoice(phone, 'Lee');
  const note = phone.getByText('“Dogs are out today”');
  const bottomOfNote = async () => {
    const { y, height } = (await note.boundingBox())!;
    return y + height;
  };
  const footer = (await phone.getByText(/^via /).boundingBox())!;
  await expect.poll(bottomOfNote).toBeLessThan(footer.y);
});
