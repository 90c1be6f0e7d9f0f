import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { card } from './support/home.ts';
import { EMAIL, finish, sendButton, sendBy, takeCards } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

/** Answers the page of the mailbox's provider, which the app then closes. */
async function connect(phone: Phone, name: string, choice: string): Promise<void> {
  const [page] = await Promise.all([phone.waitForEvent('popup'), button(phone, name).tap()]);
  const closed = page.waitForEvent('close');
  await page.getByRole('button', { name: choice, exact: true }).dispatchEvent('click');
  await closed;
}

/** As the owner can in the settings of their Google account. */
const takeAccessAway = (email: string) =>
  fetch(`${addressOf('outside')}/mailboxes/AU/gmail/stop`, {
    method: 'POST',
    body: new URLSearchParams({ email }),
    redirect: 'manual',
  });

async function mailInvoice(phone: Phone, client: string) {
  await button(phone, 'Back').tap();
  await button(phone, 'Home').tap();
  await button(card(phone, client), 'Invoice').tap();
  await sendButton(phone).waitFor();
  await sendBy(phone, EMAIL);
  await finish(phone, 'Invoice Sent!');
  return demo.backend.regions.AU.outbox.list().find(({ kind }) => kind === 'email')!;
}

test('invoices leave from the mailbox that the owner connects, until it is disconnected', async () => {
  const sam = await usualBusiness(demo);
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  await openSetting(phone, 'Invoices and quotes');
  await connect(phone, 'Gmail', 'Deny');
  await connect(phone, 'Gmail', 'Allow, but not to send');
  await sees(phone, /^Gmail wasn't connected/);
  await connect(phone, 'Gmail', 'Allow');
  await sees(phone, 'Client emails send from owner@gmail.example');
  expect(await mailInvoice(phone, 'Pia')).toMatchObject({
    mailbox: { email: 'owner@gmail.example' },
    from: expect.stringContaining('<owner@gmail.example>'),
  });

  await takeAccessAway('owner@gmail.example');
  await openSetting(phone, 'Invoices and quotes');
  expect((await mailInvoice(phone, 'Lee')).mailbox).toBeUndefined();
  await openSetting(phone, 'Invoices and quotes');
  await sees(phone, /^Gmail stopped letting Tavrel send/);
  await connect(phone, 'Reconnect', 'Allow');
  await sees(phone, /goes from your own Gmail/);
  await button(phone, 'Disconnect').tap();
  await button(sheet(phone), 'Disconnect').tap();
  await sees(phone, 'Send emails from your own mailbox');
  expect((await mailInvoice(phone, 'Omar')).mailbox).toBeUndefined();
});
