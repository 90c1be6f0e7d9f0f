import { beforeEach, expect, test } from 'vitest';
import { freshDemo } from './support/demo.ts';
import { button, enter, sees, sheet } from './support/fingers.ts';
import { comingVisitsBusiness, type ComingVisitsBusiness } from './support/comingVisitsBusiness.ts';
import { openSetting, untilSaved } from './support/settings.ts';
import { untilSignedOut, signIn } from './support/signIn.ts';

const demo = freshDemo();
let jo: ComingVisitsBusiness;

beforeEach(async () => {
  jo = await comingVisitsBusiness(demo);
});

test('what an owner changes on two phones at a time both stays', async () => {
  const [first, second] = [await jo.phoneOf('Jo'), await jo.phoneOf('Jo')];
  await openSetting(first, 'Hours and days');
  await button(second, 'Settings').tap();
  await button(second, /^Jo’s Mowing/).tap();
  await enter(second.getByRole('textbox', { name: 'Phone' }), '0412 555 399');
  await untilSaved(second);
  await enter(first.getByRole('textbox', { name: /Revenue Goal/i }), '1,500');
  await untilSaved(first);
  expect(await jo.profileOf('Jo')).toMatchObject({ phone: '0412 555 399', daily_goal: 1500 });
});

test('what an owner couldn’t save on a phone reaches no one who signs in there next', async () => {
  const phone = await jo.phoneOf('Jo');
  await button(phone, 'Settings').tap();
  await button(phone, /^Jo’s Mowing/).tap();
  await phone.setOnline(false);
  await enter(phone.getByRole('textbox', { name: 'Business Name' }), 'Jo and Sons');
  await sees(phone, /^Couldn’t reach the server/);
  await button(phone, 'Back').tap();
  await button(phone, 'Sign out').tap();
  await sees(sheet(phone), 'you may lose them');
  await button(sheet(phone), 'Sign out').tap();
  await untilSignedOut(phone);
  await phone.setOnline(true);

  await signIn(phone, 'kim@jos.example');
  await button(phone, 'Settings').waitFor();
  await phone.clock.runFor(20_000);
  expect(await jo.profileOf('Kim')).toMatchObject({
    full_name: 'Kim',
    email: 'kim@jos.example',
    business_name: null,
  });
  expect(await jo.profileOf('Jo')).toMatchObject({ business_name: 'Jo’s Mowing' });
});
