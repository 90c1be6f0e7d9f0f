import { beforeEach, expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { sharedSender } from '../local/outside/sms.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { card, jobAction } from './support/home.ts';
import { catchText, setUpGst, finish, invoiceWizard, sendButton, sendBy } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness, type UsualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();
let sam: UsualBusiness;

beforeEach(async () => {
  sam = await usualBusiness(demo);
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
});

const texts = () => demo.backend.regions.AU.outbox.list().filter(({ kind }) => kind === 'sms');

async function sayOnMyWay(phone: Phone, client: string): Promise<void> {
  await jobAction(phone, client, 'On my way');
  await sees(sheet(phone), `Hi ${client}, heading to you now`);
  await button(sheet(phone), 'Send text').tap();
  await sees(sheet(phone), 'Text sent.');
  await button(sheet(phone), 'Done').tap();
}

test('"on my way" goes once though its answer is lost, and the bell tells of a reply and a failure', async () => {
  await sam.query(`update clients set phone = '0412 559 999' where user_id = $1 and name = 'Pia'`);
  const phone = await sam.phoneOf('Sam');
  demo.backend.faults.next({ path: '/functions/v1/sms-send', body: '"action":"send"' }, 'lost-answer');
  await sayOnMyWay(phone, 'Pia');
  await sayOnMyWay(phone, 'Omar');
  expect(texts()).toMatchObject([{ to: '+61412555104' }, { to: '+61412559999' }]);

  // In a page of its own: the app still steps back in the browser's history, as its sheet has just closed.
  const outbox = await phone.context().newPage();
  await outbox.goto(`${addressOf('outside')}/outbox`);
  await outbox.getByRole('textbox').first().fill('Gate is open');
  await Promise.all([outbox.waitForEvent('load'), button(outbox, 'Reply as the client').first().tap()]);

  await phone.reload();
  await button(phone, /^Alerts/).tap();
  await sees(phone, '1 text reply');
  await sees(phone, '1 text not delivered');
});

test('an invoice goes from the shared number, or by the phone to a client who answered STOP', async () => {
  await setUpGst(sam);
  await sam.query(
    `update profiles set stripe_account_id = 'acct_sam', stripe_onboarded = true where id = $1`,
  );
  await sam.add('sms_stops', [
    { phone: '+61412555105', sender: sharedSender(sam.ids.Sam, 'AU').phone_number! },
  ]);
  const phone = await sam.phoneOf('Sam');
  async function textInvoice(client: string): Promise<void> {
    await button(card(phone, client), 'Invoice').tap();
    await sendButton(phone).waitFor();
    await sendBy(phone, /^SMS/);
  }

  await textInvoice('Omar');
  await finish(phone, "Invoice texted to your client from Tavrel's number.");
  const handedOver = await catchText(phone);
  await textInvoice('Pia');
  await sees(invoiceWizard(phone), "Not sent from Tavrel's number (they replied STOP).");
  expect(await handedOver.link).toMatch(/^sms:0412555105\?body=/);

  expect(texts()).toHaveLength(1);
  await phone.goto(/http\S+/.exec(texts()[0]!.body)![0]);
  await sees(phone, 'Hedging');
});
