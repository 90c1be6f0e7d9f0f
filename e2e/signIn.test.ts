import { test } from 'vitest';
import { DEMO_DOMAIN, DEMO_PASSWORD } from '../local/demo/businesses.ts';
import { freshDemo } from './support/demo.ts';
import type { Phone } from './support/phone.ts';

const demo = freshDemo();

async function signIn(phone: Phone, login: string) {
  await phone.getByLabel('Email address').fill(`${login}@${DEMO_DOMAIN}`);
  await phone.getByLabel('Password').fill(DEMO_PASSWORD);
  await phone.getByRole('button', { name: 'LOG IN' }).tap();
}

const heading = (phone: Phone, name: string) => phone.getByRole('heading', { name, exact: true });

test('each member who signs in on a phone lands where they work', async () => {
  const phone = await demo.newPhone();
  for (const [login, landing] of [
    ['owner', 'Home'],
    ['office', 'Home'],
    ['crew', 'My Run'],
    ['owner.uk', 'Home'],
  ] as const) {
    await signIn(phone, login);
    await heading(phone, landing).waitFor();
    await phone.getByRole('button', { name: 'Settings' }).tap();
    await phone.getByRole('button', { name: 'Sign out' }).tap();
  }
  await signIn(phone, 'former');
  await heading(phone, 'Account Deactivated').waitFor();
  await phone.getByRole('button', { name: 'Sign out' }).tap();
  await phone.getByLabel('Password').waitFor();
});
