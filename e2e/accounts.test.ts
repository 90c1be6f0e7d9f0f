import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { addressOf } from '../local/addresses.ts';
import { DEMO_DOMAIN, DEMO_PASSWORD } from '../local/demo/businesses.ts';
import type { Region } from '../local/region.ts';
import { freshDemo } from './support/demo.ts';
import { button } from './support/fingers.ts';
import type { Phone } from './support/phone.ts';
import { signIn } from './support/signIn.ts';

const demo = freshDemo();

const home = (phone: Phone) => phone.getByRole('img', { name: 'Tavrel', exact: true });

async function openMailedLink(phone: Phone, region: Region) {
  const [mail] = demo.backend.regions[region].outbox.list();
  await phone.goto(/http\S+/.exec(mail!.body)![0]);
  await button(phone, 'Continue').waitFor();
}

async function followMailedLink(phone: Phone, region: Region) {
  await openMailedLink(phone, region);
  await button(phone, 'Continue').tap();
}

test('a new owner confirms the address and sets up the business', async () => {
  demo.backend.regions.UK.settings.AUTH_MAIL_INTERVAL_SECONDS = '0'; // as if a minute passed between the mails
  const phone = await demo.newPhone('US');
  await button(phone, 'CREATE ACCOUNT').tap();
  await phone.getByLabel('Email address').fill('nia@gmial.com');
  await phone.getByLabel('Password', { exact: true }).fill('mow-mow');
  await button(phone, 'JOIN NOW').tap();
  await button(phone, 'Did you mean nia@gmail.com?').tap();
  await phone.getByRole('button', { name: 'Business country: United States' }).tap();
  await phone.getByRole('radio', { name: 'United Kingdom' }).tap();
  await button(phone, 'JOIN NOW').tap();
  await phone.getByText('Please click the link sent to your email').waitFor();
  await button(phone, 'Resend Email').tap();
  await phone.getByText('Confirmation email re-sent to nia@gmail.com.').waitFor();

  await followMailedLink(phone, 'UK');
  await phone.getByText('You’re signed in as nia@gmail.com.').waitFor();
  // The owner is interrupted, and then the network drops.
  const name = phone.getByLabel('Business name');
  await name.fill('Nia’s Hedges');
  await button(phone, 'Business Country: United Kingdom').tap();
  await phone.reload();
  expect(await name.inputValue()).toBe('Nia’s Hedges');
  // The business doesn't exist yet, and no request has failed because of that.
  expect(demo.backend.faults.requests({ at: 'UK' }).filter(({ status }) => status === 400)).toEqual([]);
  demo.backend.faults.next({ path: '/rest/v1/rpc/complete_quick_onboarding' }, 'cut');
  await button(phone, 'Show me around').tap();
  await phone.getByText('We couldn’t finish that.').waitFor();
  await button(phone, 'Show me around').tap();
  await home(phone).waitFor();
  const { rows } = await demo.backend.regions.UK.db.query(
    `select business_name, country, tzid, role from profiles
      join business_members on business_id = profiles.id and user_id = profiles.id
      where profiles.email = 'nia@gmail.com'`,
  );
  const tzid = 'America/Denver'; // where the phone is
  expect(rows).toEqual([{ business_name: 'Nia’s Hedges', country: 'GB', tzid, role: 'admin' }]);

  await phone.reload();
  await home(phone).waitFor();
  await button(phone, /^Alerts/).tap();
  await button(phone, 'Payment setup needs you').tap();
  await button(phone, 'Add Client').tap();
  await home(phone).waitFor();
});

test('who joined in the wrong country joins anew in the right one, with the same address', async () => {
  const phone = await demo.newPhone('US');
  await button(phone, 'CREATE ACCOUNT').tap();
  await phone.getByLabel('Email address').fill('oz@test.example');
  await phone.getByLabel('Password', { exact: true }).fill('mow-mow');
  await button(phone, 'JOIN NOW').tap();
  await phone.getByText('Please click the link sent to your email').waitFor();
  await button(phone, 'OK').tap();
  expect(await phone.getByLabel('Email address').inputValue()).toBe('oz@test.example');
  await followMailedLink(phone, 'US');
  await button(phone, 'Business Country: United States').tap();
  await phone.getByRole('radio', { name: 'Australia' }).tap();
  await button(phone, 'Join again for Australia').tap();

  await button(phone, /^Business country: Australia/).waitFor();
  expect(await phone.getByLabel('Email address').inputValue()).toBe('oz@test.example');
  await phone.getByLabel('Password', { exact: true }).fill('mow-mow');
  await button(phone, 'JOIN NOW').tap();
  await phone.getByText('Please click the link sent to your email').waitFor();
  await followMailedLink(phone, 'AU');
  await button(phone, 'Business Country: Australia').waitFor();
});

test('who forgot the password sets a new one, wherever the account lives', async () => {
  const phone = await demo.newPhone();
  await signIn(phone, 'owner.uk', 'forgotten');
  await phone.getByText('Incorrect email or password.').waitFor();
  await phone.getByRole('link', { name: 'Forgot password?' }).tap();
  await phone.getByText(`a password reset link to owner.uk@${DEMO_DOMAIN}`).waitFor();

  // Some mailboxes look at each link before their owner does.
  await openMailedLink(await demo.newPhone(), 'UK');
  await followMailedLink(phone, 'UK');
  await phone.getByLabel('New password').fill('new-mown');
  await phone.getByLabel('Confirm password').fill('new-mown');
  demo.backend.faults.next({ path: '/auth/v1/user', method: 'PUT' }, 'lost-answer');
  await button(phone, 'UPDATE PASSWORD').tap();
  await phone.getByText('Could not reach the server.').waitFor();
  await button(phone, 'UPDATE PASSWORD').tap();
  await button(phone, 'OK').tap();
  await home(phone).waitFor();
  await phone.reload();
  await home(phone).waitFor();

  const other = await demo.newPhone();
  await signIn(other, 'owner.uk');
  await other.getByText('Incorrect email or password.').waitFor();
  await signIn(other, 'owner.uk', 'new-mown');
  await home(other).waitFor();

  await followMailedLink(other, 'UK');
  await other.getByText('This link no longer works.').waitFor();
  await button(other, 'Continue').tap();
  await home(other).waitFor();
});

test('crew sign in with the address of the business and their name', async () => {
  const phone = await demo.newPhone();
  await button(phone, 'LOG IN').tap();
  await phone.getByRole('link', { name: 'Log in here' }).tap();
  await phone.getByLabel('Business email').fill(`owner.uk@${DEMO_DOMAIN}`);
  await phone.getByLabel('Password', { exact: true }).fill(DEMO_PASSWORD);
  await phone.getByLabel('Your name').fill('Chris');
  await button(phone, 'TEAM LOG IN').tap();
  await phone.getByText('No worker called "Chris" at that business.').waitFor();
  await phone.getByLabel('Your name').fill('molly tanner');
  await button(phone, 'TEAM LOG IN').tap();
  await phone.getByRole('heading', { name: 'My Run' }).waitFor();
});

async function openGoogle(phone: Phone) {
  const [page] = await Promise.all([
    phone.waitForEvent('popup'),
    button(phone, 'Continue with Google').tap(),
  ]);
  return page;
}

async function continueAs(page: Page, email: string) {
  await page.getByLabel('Continue as').fill(email);
  await page.getByRole('button', { name: 'Continue' }).tap();
}

test('who continues with Google comes to their business, also from a phone far away', async () => {
  const phone = await demo.newPhone('US');
  await button(phone, 'LOG IN').tap();
  const page = await openGoogle(phone);
  await continueAs(page, `owner.uk@${DEMO_DOMAIN}`);
  // The phone's own region knows nobody by this address.
  await page.waitForURL(`${addressOf('UK')}/**`);
  await continueAs(page, `owner.uk@${DEMO_DOMAIN}`);
  await home(phone).waitFor();
  expect(page.isClosed()).toBe(true);
});

test('who joins with Google sets up the business in the country chosen before', async () => {
  const phone = await demo.newPhone();
  await button(phone, 'CREATE ACCOUNT').tap();
  await button(phone, /^Business country: Australia/).tap();
  await phone.getByRole('radio', { name: 'New Zealand' }).tap();
  await continueAs(await openGoogle(phone), 'hine@test.example');
  await button(phone, 'Business Country: New Zealand').waitFor();
});

test('who closes the page of Google can go on with a password', async () => {
  const phone = await demo.newPhone();
  await button(phone, 'LOG IN').tap();
  const page = await openGoogle(phone);
  // Chromium ignores it when a page is closed at the moment in which its address loads.
  await page.getByLabel('Continue as').waitFor();
  await page.close();
  await signIn(phone, 'owner');
  await home(phone).waitFor();
});
