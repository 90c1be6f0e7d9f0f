import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { DEMO_PASSWORD } from '../local/demo/businesses.ts';
import { sendRequests, storeSecrets } from '../local/scheduler.ts';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { cardFeesBusiness } from './support/cardFeesBusiness.ts';
import type { Phone } from './support/phone.ts';
import { usualBusiness } from './support/usualBusiness.ts';
import { untilSignedOut, signIn, signInToTeam } from './support/signIn.ts';

const demo = freshDemo();

test('an owner deletes the business, though the first answer is lost, and can’t sign in again', async () => {
  const lee = await cardFeesBusiness(demo);
  const phone = await lee.phone();
  await button(phone, 'Settings').tap();
  await button(phone, 'Delete account').tap();
  const card = sheet(phone);
  const goOn = button(card, 'Continue');
  await card.getByRole('radio', { name: "It's too expensive" }).tap();
  const details = card.getByRole('textbox');
  await enter(details, 'Too dear.');
  expect(await goOn.isDisabled()).toBe(true);
  await enter(details, 'Too dear..');
  await goOn.tap();
  await sees(card, '1 client');
  await button(card, 'I UNDERSTAND, CONTINUE').tap();
  await button(card, 'SKIP, DELETE ANYWAY').tap();
  const remove = button(card, 'DELETE MY ACCOUNT');
  await enter(card.getByPlaceholder('DELETE'), 'delete');
  expect(await remove.isDisabled()).toBe(true);
  await enter(card.getByPlaceholder('DELETE'), 'DELETE');
  demo.backend.faults.next({ path: '/rest/v1/rpc/delete_user_account' }, 'lost-answer');
  await remove.tap();
  await sees(card, /^Could not confirm deletion/);
  await remove.tap();

  await signIn(phone, lee.email);
  await sees(phone, /^We couldn't match that email and password/);
  await untilSignedOut(phone);
  expect(await lee.find('select count(*)::int as left from clients where user_id = $1')).toEqual({ left: 0 });
});

/** Starts at the page to which the app stores lead users who have removed the app. */
async function comeToDelete(phone: Phone) {
  await phone.goto(`${addressOf('app')}/delete-account`);
  await button(phone, 'Sign in to delete').tap();
}

async function sayWhy(phone: Phone) {
  await button(phone, 'Delete account').tap();
  const card = sheet(phone);
  await card.getByRole('radio', { name: "I'm using another app" }).tap();
  await enter(card.getByRole('textbox'), 'On paper again');
  await button(card, 'Continue').tap();
  return card;
}

test('without the app, crew and then the owner delete their accounts on our site, and the owner’s ends at Apple', async () => {
  await usualBusiness(demo);
  const region = demo.backend.regions.AU;
  await storeSecrets(region);
  const logins = async () => {
    const team = `select split_part(email, '@', 1) as name from auth.users where email like '%@sams.example' order by 1`;
    return (await region.db.query(team)).rows.map(({ name }) => name);
  };

  const toms = await demo.newPhone();
  await comeToDelete(toms);
  await signInToTeam(toms, 'sam@sams.example', 'Tom', DEMO_PASSWORD);
  const left = await sayWhy(toms);
  await enter(left.getByPlaceholder('DELETE'), 'DELETE');
  await button(left, 'DELETE MY ACCOUNT').tap();
  await untilSignedOut(toms);
  expect(await logins()).toEqual(['ana', 'sam']);
  await signInToTeam(toms, 'sam@sams.example', 'Ana', DEMO_PASSWORD);
  await button(toms, /^Menu/).waitFor();

  const phone = await demo.newPhone();
  await comeToDelete(phone);
  await button(phone, 'LOG IN').tap();
  const [apple] = await Promise.all([
    phone.waitForEvent('popup'),
    button(phone, 'Continue with Apple').tap(),
  ]);
  await apple.getByLabel('Continue as').fill('sam@sams.example');
  await apple.getByRole('button', { name: 'Continue' }).tap();
  const card = await sayWhy(phone);
  expect(region.apple.connected()).toEqual(['sam@sams.example']);
  await button(card, 'I UNDERSTAND, CONTINUE').tap();
  await button(card, 'SKIP, DELETE ANYWAY').tap();
  await enter(card.getByPlaceholder('DELETE'), 'DELETE');
  await button(card, 'DELETE MY ACCOUNT').tap();
  await untilSignedOut(phone);
  expect(await logins()).toEqual([]);
  await sendRequests(region);
  await expect.poll(() => region.apple.connected()).toEqual([]);
});
