import { expect, test } from 'vitest';
import { freshBackend } from '../tests/support/backend.ts';
import { addressOf } from './addresses.ts';
import { createUser } from './auth/users.ts';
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
] as const)(
  'a sign-up from %s goes to the region %s, and stays there once the address is confirmed',
  async (country, region) => {
    const email = `new+${country}@example.com`;
    const elsewhere = region === 'AU' ? 'US' : 'AU';
    expect(await regionOf(resolve(email))).toBe(404);
    expect(await regionOf(register(email, elsewhere))).toBe(elsewhere);
    await createUser(backend.regions[elsewhere], { email, password: 'mow-mow', confirmed: false });
    expect(await regionOf(resolve(email))).toBe(404);
    expect(await regionOf(register(` ${email.toUpperCase()} `, country))).toBe(region);

    const { id } = await createUser(backend.regions[region], { email, password: 'mow-mow' });
    expect(await regionOf(register(email, elsewhere))).toBe(region);
    expect(await regionOf(resolve(email))).toBe(region);
    await backend.regions[region].db.query('delete from auth.users where id = $1', [id]);
    expect(await regionOf(register(email, elsewhere))).toBe(elsewhere);
  },
);

test('an account is found where it is, whatever was recorded before', async () => {
  await createUser(backend.regions.UK, { email: 'sam@example.com', password: 'mow-mow' });
  expect(await regionOf(resolve('sam@example.com'))).toBe('UK');

  await register('moved@example.com', 'AU');
  await createUser(backend.regions.US, { email: 'moved@example.com', password: 'mow-mow' });
  expect(await regionOf(resolve('moved@example.com'))).toBe('US');
});

const GOOGLE_ACCOUNT = `insert into auth.users (email, email_confirmed_at, raw_app_meta_data)
  values ($1, now(), '{"provider": "google"}')`;

test('an account that was made with Google counts in the recorded region alone', async () => {
  const email = 'gail@example.com';
  await backend.regions.AU.db.query(GOOGLE_ACCOUNT, [email]);
  expect(await regionOf(resolve(email))).toBe(404);
  expect(await regionOf(register(email, 'GB'))).toBe('UK');
  await backend.regions.UK.db.query(GOOGLE_ACCOUNT, [email]);
  expect(await regionOf(resolve(email))).toBe('UK');
  // Nor does it make way for an account that its owner opens elsewhere by mistake.
  await createUser(backend.regions.US, { email, password: 'mow-mow' });
  expect(await regionOf(resolve(email))).toBe('UK');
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
