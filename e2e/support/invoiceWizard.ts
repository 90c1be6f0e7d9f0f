import type { Locator } from 'playwright-core';
import { button, sees, sheet, untilSheetsSettled } from './fingers.ts';
import type { Phone } from './phone.ts';
import type { UsualBusiness } from './usualBusiness.ts';

/** Sam charges GST and has confirmed it, so the wizard opens without asking. */
export const setUpGst = (sam: UsualBusiness) =>
  sam.query(
    `update profiles set is_gst_registered = true, business_abn = '51 824 753 556', invoice_setup_complete = true
     where id = $1`,
  );

/** Also gives Sam a card account, whose fees he bears himself. */
export async function takeCards(sam: UsualBusiness): Promise<void> {
  await setUpGst(sam);
  await sam.query(
    `update profiles set stripe_account_id = 'acct_sam', stripe_onboarded = true, default_pass_fees = false
     where id = $1`,
  );
}

export const invoiceWizard = (phone: Phone): Locator =>
  phone.getByRole('dialog', { name: /^(Invoice|Quote)$/ });

const SEND = /^((RE)?SEND (INVOICE|QUOTE)|CHARGE CARD) · /;

export const sendButton = (phone: Phone): Locator => button(invoiceWizard(phone), SEND);

/** The channel "Email" alone, without a text. */
export const EMAIL = /^Email(?! \+)/;

/** Picks a channel on the review step, and sends. */
export async function sendBy(phone: Phone, channel: RegExp, { remember = false } = {}): Promise<void> {
  await button(invoiceWizard(phone), 'Change how this is sent').tap();
  await phone.getByRole('radio', { name: channel }).tap();
  await untilSheetsSettled(phone);
  if (remember) await sheet(phone).getByRole('checkbox').tap();
  await button(sheet(phone), SEND).tap();
}

/** Waits until the last step shows this outcome, and closes the wizard. */
export async function finish(phone: Phone, outcome: string | RegExp): Promise<void> {
  await sees(invoiceWizard(phone), outcome);
  await button(invoiceWizard(phone), 'Done').tap();
  await invoiceWizard(phone).waitFor({ state: 'detached' });
}

/** The next `sms:` link that the app hands to the phone. */
export async function catchText(phone: Phone): Promise<{ link: Promise<string> }> {
  const devtools = await phone.context().newCDPSession(phone);
  await devtools.send('Page.enable');
  return {
    link: new Promise((resolve) =>
      devtools.once('Page.frameRequestedNavigation', ({ url }) => resolve(decodeURIComponent(url))),
    ),
  };
}
