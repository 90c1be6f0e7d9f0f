/*
 * Drives the app in a phone's browser and checks that the browser's Back and Forward fit the
 * sheets and screens on show. Back has to close the topmost sheet first, then lead back through
 * the screens. Two of the tests end in `leavesSite`, which demands that a single step back is
 * enough to get out of the app, so a history entry left over from a closed sheet fails them. The
 * last test covers the opposite danger, a closing sheet that disturbs a navigation already under
 * way.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { openClient, rows } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { card } from './support/home.ts';
import { invoiceWizard, sendButton, takeCards } from './support/invoiceWizard.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';

const demo = freshDemo();

/** Expects that one more step back leaves the app, as closed sheets leave no steps behind. */
async function leavesSite(phone: Phone): Promise<void> {
  // An open dialog would take the step back for itself, so all of them have to be gone first.
  await expect.poll(() => phone.getByRole('dialog').count()).toBe(0);
  await phone.goBack();
  // The blank page is what the phone's history holds before the app.
  await expect.poll(() => phone.url()).toBe('about:blank');
}

test('Back closes the sheet on top, and unsaved changes ask first', async () => {
  const sam = await usualBusiness(demo);
  await takeCards(sam);
  const phone = await sam.phoneOf('Sam');
  const wizard = invoiceWizard(phone);
  await button(card(phone, 'Lee'), 'Invoice').tap();
  await sendButton(phone).waitFor();

  await button(wizard, 'Change how this is sent').tap();
  const ways = phone.getByRole('radio');
  await ways.first().waitFor();
  // This step may take away just the ways to send: the wizard below has to remain, as its note is
  // opened next.
  await phone.goBack();
  await ways.first().waitFor({ state: 'detached' });
  await button(wizard, /^Note to client/).tap();
  await enter(wizard.getByRole('textbox'), 'Mind the dog');

  const question = phone.getByText('Discard this invoice?');
  // With a note typed, the first Back brings up the question instead of closing the wizard. The
  // second closes the question and keeps the text, and the third asks again, so that Discard can
  // be tapped.
  await phone.goBack();
  await question.waitFor();
  await phone.goBack();
  await question.waitFor({ state: 'detached' });
  expect(await wizard.getByRole('textbox').inputValue()).toBe('Mind the dog');
  await phone.goBack();
  await button(phone, 'Discard').tap();
  await leavesSite(phone);
});

test('Back and Forward lead through the screens, whichever sheets have led there', async () => {
  const phone = await demo.phoneOf('owner');
  await openClient(phone, 'Amelia Wright');
  const ofClient = button(phone, 'Add property');
  await phone.goBack();
  await ofClient.waitFor({ state: 'detached' });
  await phone.goBack();
  await rows(phone).first().waitFor({ state: 'detached' });
  await phone.goForward();
  await rows(phone).first().waitFor();
  await phone.goForward();
  await ofClient.waitFor();
  await phone.goBack();
  await ofClient.waitFor({ state: 'detached' });

  await button(phone, 'Add a client').tap();
  await sheet(phone).waitFor();
  await phone.goBack();
  await sheet(phone).waitFor({ state: 'detached' });
  // Whatever Forward does after the sheet has closed, the button beneath has to take a tap again.
  await phone.goForward();
  await button(phone, 'Add a client').tap();
  await sheet(phone).waitFor();
  // The reload comes while the sheet is open, and one step back must still leave the app.
  await phone.reload();
  await button(phone, /^Menu/).waitFor();
  await leavesSite(phone);
});

test('a sheet that closes does not stop the page to which it has led', async () => {
  const phone = await demo.phoneOf('owner');
  await button(phone, /^Menu/).tap();
  await sheet(phone).waitFor();
  const elsewhere = `${addressOf('app')}/elsewhere`;
  await phone.route(elsewhere, async (route) => {
    // The slow answer keeps the old page alive for a second, long enough for Escape to close the
    // menu while the new page is loading. If closing stepped back through the history, it could
    // cancel that load, and "Here" would not appear.
    await sleep(1000);
    await route.fulfill({ body: 'Here' });
  });
  await phone.evaluate((address) => void (window.location.href = address), elsewhere);
  await phone.keyboard.press('Escape');
  await sees(phone, 'Here');
});
