import { expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { leesBusiness } from './support/leesBusiness.ts';
import { signedOut, signIn } from './support/signIn.ts';

const demo = freshDemo();

test('an owner deletes the business, though the first answer is lost, and can’t sign in again', async () => {
  const lee = await leesBusiness(demo);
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
  await signedOut(phone);
  expect(await lee.find('select count(*)::int as left from clients where user_id = $1')).toEqual({ left: 0 });
});
