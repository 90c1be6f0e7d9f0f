import { test } from 'vitest';
import { DEMO_PASSWORD } from '../local/demo/businesses.ts';
import { freshDemo } from './support/demo.ts';

const demo = freshDemo();

test('the owner signs in, finds the clients, and is still signed in later', async () => {
  const phone = await demo.newPhone();
  await phone.getByLabel('Email').fill('owner@demo.tavrel.example');
  await phone.getByLabel('Password').fill(DEMO_PASSWORD);
  await phone.getByRole('button', { name: 'Sign in' }).tap();
  await phone.getByText('Margaret Ellison').waitFor();

  await phone.reload();
  await phone.getByText('Margaret Ellison').waitFor();
});

test('without a network the app says so, and goes on when it is back', async () => {
  const phone = await demo.phoneOf('owner');
  await phone.getByText('Margaret Ellison').waitFor();

  await phone.setOnline(false);
  await phone.reload();
  const tryAgain = phone.getByRole('button', { name: 'Try again' });
  await tryAgain.waitFor();
  await phone.setOnline(true);
  await tryAgain.tap();
  await phone.getByText('Margaret Ellison').waitFor();
});
