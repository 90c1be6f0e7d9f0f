import { expect, test } from 'vitest';
import { findUser } from '../local/auth/users.ts';
import { DEMO_DOMAIN } from '../local/demo/businesses.ts';
import { answerInPopup } from './support/bankFeed.ts';
import { fromMenu } from './support/clientList.ts';
import { freshDemo } from './support/demo.ts';
import { button, sees, sheet } from './support/fingers.ts';
import { untilRunShown } from './support/home.ts';
import type { Phone } from './support/phone.ts';
import { bookkeepingBusiness } from './support/bookkeepingBusiness.ts';

const demo = freshDemo();

/** Puts a text into the app's storage. */
const keep = (phone: Phone, key: string, text: string) =>
  phone.evaluate(
    (entry) =>
      new Promise<void>((resolve) => {
        const opening = indexedDB.open('tavrel');
        opening.onsuccess = () => {
          const writing = opening.result.transaction('storage', 'readwrite');
          writing.objectStore('storage').put(entry.text, entry.key);
          writing.oncomplete = () => resolve();
        };
      }),
    { key, text },
  );

test('an Australian owner tries the bank feed, which touches none of their invoices', async () => {
  const rita = await bookkeepingBusiness(demo);
  const invoices = () =>
    rita.query('select id, status, updated_at from invoices where user_id = $1 order by id');
  const before = await invoices();
  const phone = await rita.phoneOf('Rita');
  await fromMenu(phone, /^Invoices/);
  await phone.getByRole('tab', { name: /^Payments/ }).tap();
  await button(phone, 'Try a sample bank match').tap();
  await button(phone, 'Connect sample bank').tap();
  await button(sheet(phone), 'Continue with Redgum Bank').tap();
  await button(sheet(phone), 'Import sample transactions').tap();
  await sees(phone, '$165.00 matched across 1 sample payments');

  await button(phone, 'Who paid?').tap();
  await sheet(phone)
    .getByRole('radio', { name: /Jess Marlow/ })
    .tap();
  await button(sheet(phone), 'Confirm sample match').tap();
  await button(phone, 'Import next sample payment').tap();
  await sees(phone, '$355.00 matched across 3 sample payments');
  expect(await invoices()).toEqual(before);
});

test('an American owner is shown around the sample, until a linked bank takes its place', async () => {
  const { db } = demo.backend.regions.US;
  const owner = await findUser(db, 'email', `owner.us@${DEMO_DOMAIN}`);
  const phone = await demo.phoneOf('owner.us');
  await untilRunShown(phone);
  await keep(phone, `tavrel.firstRun.v1.US.${owner!.id}.bankOffer`, 'on');
  await phone.reload();
  await button(phone.getByTestId('home-connect-bank-card'), 'Bank Feeds').tap();
  await button(phone, 'Start walkthrough').tap();
  for (const step of ['Your bank', 'Refresh', 'Matched']) {
    await phone.getByRole('region', { name: new RegExp(`^${step}`) }).waitFor();
    await button(phone, 'Next').tap();
  }
  const featured = phone.getByRole('group', { name: 'ZELLE FROM MARISOL TORRES' });
  await expect.poll(async () => (await featured.boundingBox())!.y).toBeLessThan(200);
  await button(featured, 'Confirm').tap();
  await button(phone, 'Skip').tap();
  await button(phone, 'Show next payment').tap();
  await sees(featured.first(), 'Matched by remembered payer');

  await answerInPopup(phone, button(phone, 'Link your bank'));
  await sees(phone, 'YOUR BANK FEED');
  expect(await phone.getByText('SAMPLE DATA').count()).toBe(0);
});
