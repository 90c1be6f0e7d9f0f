/*
 * Walks through pages that are reached by their own address, as opposed to the app's menu: the
 * client import at /import and the text credits at /account/texts. The tests follow office staff,
 * a member with a forgotten password, crew and the owner, and check where each of them ends up.
 * They share one demo, whose mail outbox and card service are read or steered directly, while a
 * freshly built business gives each test its data.
 */
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { sharedSender } from '../local/outside/sms.ts';
import { addClient, fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { signIn } from './support/signIn.ts';

const demo = freshDemo();
/**
 * Compares the path alone, so a query string left by a sign-in or a payment does not matter.
 */
const pathOf = (page: { url(): string }) => new URL(page.url()).pathname;

test('office staff are led from "Import many" to the import, and it ends in the client list', async () => {
  const sam = await usualBusiness(demo);
  const ana = await sam.phoneOf('Ana');
  await fromMenu(ana, 'Clients');
  // The import opens in a new tab. Listening starts along with the tap, so that the popup cannot
  // slip by unnoticed.
  const [page] = await Promise.all([ana.waitForEvent('popup'), addClient(ana, 'Import a list')]);
  const site = page as Phone;
  await site.getByPlaceholder('one client per line').fill('Elsie Hart, 3 Oak Rd, 0412 555 301');
  expect(pathOf(site)).toBe('/import');
  await button(site, 'Add to import').tap();
  await button(site, 'Read 1 source →').tap();
  await button(site, "Don't allow").tap();
  await button(site, 'Import 1 client').tap();
  await sees(sheet(site), '1 client imported');
  await button(sheet(site), 'Done').tap();
  await sees(site, 'Elsie Hart');
  expect(pathOf(site)).toBe('/');
  // The query helper supplies $1 itself, and it stands for the business the rows belong to. A
  // select without columns still returns one empty row per match, which is enough to count: one
  // client, not two.
  expect(await sam.query("select from clients where user_id = $1 and name = 'Elsie Hart'")).toHaveLength(1);
});

test('who forgot the password still comes to the import, and crew read that it is not for them', async () => {
  const sam = await usualBusiness(demo);
  const phone = await demo.newPhone();
  await phone.goto(`${addressOf('app')}/import`);
  await signIn(phone, 'ana@sams.example', 'forgotten');
  await phone.getByRole('link', { name: 'Forgot password?' }).tap();
  await sees(phone, 'a password reset link to ana@sams.example');
  const [mail] = demo.backend.regions.AU.outbox.list();
  // The mail is opened on a phone that has never been to /import. It can end there only if the
  // link carries the destination along.
  const mailed = await demo.newPhone();
  await mailed.goto(/http\S+/.exec(mail!.body)![0]);
  await button(mailed, 'Continue').tap();
  await mailed.getByLabel('New password').fill('new-mown');
  await mailed.getByLabel('Confirm password').fill('new-mown');
  await button(mailed, 'UPDATE PASSWORD').tap();
  await button(mailed, 'OK').tap();
  await button(mailed, 'Add to import').waitFor();
  expect(mailed.url()).toBe(`${addressOf('app')}/import`);

  const tom = await sam.phoneOf('Tom');
  await tom.goto(`${addressOf('app')}/import`);
  await sees(tom, 'Only the owner and the office staff can import clients.');
  await button(tom, 'Home').tap();
  await sees(tom, 'My Run');
});

test('an owner signs in on the page for texts, leaves without paying, and then buys two packs', async () => {
  const sam = await usualBusiness(demo);
  await sam.add('sms_senders', [sharedSender(sam.ids.Sam, 'AU')]);
  const { cards } = demo.backend.regions.AU;
  const phone = await demo.newPhone();
  await phone.goto(`${addressOf('app')}/account/texts`);
  await signIn(phone, 'sam@sams.example');
  await sees(phone, '250 credits left');
  expect(pathOf(phone)).toBe('/account/texts');

  const nothingBought = phone.getByText('Nothing was bought');
  const buy = button(phone, 'Buy for $20');
  await buy.tap();
  await phone.getByRole('link', { name: 'Back' }).tap();
  await nothingBought.waitFor();
  await phone.reload();
  await buy.waitFor();
  // count() does not wait, so the buy button is awaited first. Otherwise a page that is still
  // loading would pass with zero.
  expect(await nothingBought.count()).toBe(0);

  await buy.tap();
  await button(phone, /^Pay/).waitFor();
  // Leaves the payment by the browser's own back step this time, not by the page's link; both have
  // to end in the same notice.
  await phone.goBack();
  await nothingBought.waitFor();

  cards.events.hold(); // so that the buyer returns before them
  await phone.goForward();
  await button(phone, /^Pay/).tap();
  await sees(phone, 'Your credits have arrived');
  await sees(phone, '500 credits left');

  // The card events are still held, so this purchase too is credited on the buyer's return: 250 +
  // 250 made 500, and another 250 makes 750.
  await buy.tap();
  await button(phone, /^Pay/).tap();
  await sees(phone, 'Your credits have arrived');
  await sees(phone, '750 credits left');
  expect(await nothingBought.count()).toBe(0);
  // A reload of the return page must neither add the credits again nor repeat the news of their
  // arrival.
  await phone.reload();
  await sees(phone, '750 credits left');
  expect(await phone.getByText('Your credits have arrived').count()).toBe(0);
  cards.events.hold(false);
});
