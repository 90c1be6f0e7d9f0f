/*
 * Takes the owner of a business without a card account through the payment processor's pages, from
 * the setup checklist and from the settings. Each test first clears the account in the database,
 * then opens the app, so that the app starts from that state. `throughPage` handles the popup, and
 * the tests then compare what the app shows with the flag stored in the profile.
 */
import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, sees } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { openSetting } from './support/settings.ts';

const demo = freshDemo();

const THE_BUSINESS = `business_name = 'Riverbend Mowing'`;
/**
 * The condition is added at the end, so the statement passed in must not have a `where` of its
 * own.
 */
const query = (sql: string) => demo.backend.regions.AU.db.query(`${sql} where ${THE_BUSINESS}`);
const isOnboarded = async () =>
  (await query('select stripe_onboarded from profiles')).rows[0].stripe_onboarded;

const CARD_ITEM = 'Set up payments';

const withoutAccount = () =>
  query('update profiles set stripe_account_id = null, stripe_onboarded = false, bank_bsb = null');

/** The owner of a business without a card account, on the setup checklist. */
async function onChecklist(): Promise<Phone> {
  await withoutAccount();
  const phone = await demo.phoneOf('owner');
  await button(phone, /^Alerts/).tap();
  // Several alerts may match, and Playwright refuses to tap a locator that finds more than one
  // element.
  await button(phone, /Payment setup needs you/)
    .first()
    .tap();
  return phone;
}

/** Taps the button `way`, and then `choice` on the processor's page that it opens. The app closes that page. */
async function throughPage(phone: Phone, way: string, choice: string): Promise<void> {
  // The popup can open as soon as the button is tapped, so waiting for it starts together with the
  // tap.
  const [page] = await Promise.all([phone.waitForEvent('popup'), button(phone, way).tap()]);
  // Listening starts before the click, as the page may be gone right after it.
  const closed = page.waitForEvent('close');
  // The name has to match exactly: "Connect" would otherwise find "Connect an account in Germany"
  // too. The event goes straight to the button, without the checks that a tap makes first.
  await page.getByRole('button', { name: choice, exact: true }).dispatchEvent('click');
  await closed;
}

test('an owner opens a card account on the processor’s pages, and the checklist stops asking', async () => {
  const phone = await onChecklist();
  await button(phone, CARD_ITEM).tap();
  await throughPage(phone, 'Accept card payments', 'Finish');
  await button(phone, CARD_ITEM).waitFor({ state: 'detached' });
  expect(await isOnboarded()).toBe(true);
});

test('linking an account says why it failed, and can be tried again', async () => {
  await withoutAccount();
  const phone = await demo.phoneOf('owner');
  await openSetting(phone, 'Getting paid');
  const LINK = 'Link an existing Stripe account';
  await throughPage(phone, LINK, 'Cancel');
  await sees(phone, /^Stripe setup was cancelled/);
  // Neither the cancelled attempt nor the one with the wrong country may use up the button or set
  // the flag, as the third attempt starts from the same place.
  await throughPage(phone, LINK, 'Connect an account in Germany');
  await sees(phone, /Your Stripe account country does not match/);
  expect(await isOnboarded()).toBe(false);

  await throughPage(phone, LINK, 'Connect');
  await button(phone, LINK).waitFor({ state: 'detached' });
  expect(await isOnboarded()).toBe(true);
});
