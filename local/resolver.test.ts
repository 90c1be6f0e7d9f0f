import { expect, test } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { addressOf } from './addresses.ts';
import type { Region } from './region.ts';

const backend = freshBackend();

const ask = async (path: string, init?: RequestInit) => {
  const response = await fetch(addressOf('resolver') + path, init);
  return response.ok ? ((await response.json()) as { region: Region }) : response.status;
};
const resolve = (email: string) => ask(`/resolve?email=${encodeURIComponent(email)}`);
const register = (email: string, country: string) =>
  ask('/register', { method: 'POST', body: JSON.stringify({ email, country }) });
const regionOf = async (answer: ReturnType<typeof ask>) => {
  const config = await answer;
  return typeof config === 'object' ? config.region : config;
};

test.each([
  ['AU', 'AU'],
  ['nz', 'AU'],
  ['IE', 'UK'],
  ['US', 'US'],
  ['CA', 'US'],
])('a sign-up from %s goes to the region %s and stays there', async (country, region) => {
  const email = `new+${country}@example.com`;
  expect(await regionOf(resolve(email))).toBe(404);
  expect(await regionOf(register(` ${email.toUpperCase()} `, country))).toBe(region);
  expect(await regionOf(register(email, region === 'AU' ? 'US' : 'AU'))).toBe(region);
  expect(await regionOf(resolve(email))).toBe(region);
});

test('an account is found where it is, whatever was recorded before', async () => {
  const email = 'sam@example.com';
  await backend.regions.UK.db.query(`insert into auth.users (email) values ($1)`, [email]);
  expect(await regionOf(resolve(email))).toBe('UK');

  await register('moved@example.com', 'AU');
  await backend.regions.US.db.query(`insert into auth.users (email) values ('moved@example.com')`);
  expect(await regionOf(resolve('moved@example.com'))).toBe('US');
});

test('an account that Google just made in a guessed region is not looked for', async () => {
  const email = 'gail@example.com';
  await backend.regions.AU.db.query(
    `insert into auth.users (email, raw_app_meta_data) values ($1, '{"provider": "google"}')`,
    [email],
  );
  expect(await regionOf(resolve(email))).toBe(404);
  expect(await regionOf(register(email, 'GB'))).toBe('UK');
});

test('a region is described as the app knows it', async () => {
  const { url, keys } = backend.regions.UK;
  expect(await ask('/config?region=uk')).toEqual({ region: 'UK', url, anonKey: keys.anonKey });
  expect(await ask('/config?region=NZ')).toBe(404);
});

test.each([
  '',
  '{}',
  '{"email":"a\\u0000@example.com","country":"AU"}',
  '{"email":"","country":"AU"}',
  '{"email":"a@example.com","country":7}',
])('the sign-up %j is refused', async (body) => {
  expect(await ask('/register', { method: 'POST', body })).toBe(400);
});
