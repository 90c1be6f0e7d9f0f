/*
 * Calls the region-resolver function over HTTP on a test backend and checks which region it names
 * for an address, or with which status it refuses. Nearly all requests go to the AU project, whose
 * handler looks in its own database and asks the other projects where needed. Tests prepare
 * accounts directly in a region's database or auth, and sign-up records through the register
 * action. Each test uses addresses of its own, so that an account or record from one can't answer
 * for another.
 */
import { beforeEach, expect, test } from 'vitest';
import { createUser } from '../../../local/auth/users.ts';
import type { Region } from '../../../local/region.ts';
import { freshBackend } from '../../../tests/support/backend.ts';

const backend = freshBackend();
// Each resolve or register that gets through counts its sender in AU's table. Left in place, those
// hits would add to the sum of 1 that the test of the limit expects.
beforeEach(() => backend.regions.AU.db.query('truncate rate_hits'));

/**
 * Gives the parsed body on success and the bare status number otherwise, so one expectation can
 * tell a region from a refusal.
 */
async function ask(path: string, init?: RequestInit, at: Region = 'AU') {
  const response = await fetch(`${backend.regions[at].url}/functions/v1/region-resolver${path}`, init);
  return response.ok ? ((await response.json()) as { region: Region }) : response.status;
}
const resolve = (email: string, headers?: Record<string, string>) =>
  ask(`/resolve?email=${encodeURIComponent(email)}`, { headers });
const register = (email: string, country: string) =>
  ask('/register', { method: 'POST', body: JSON.stringify({ email, country }) });
const regionOf = async (answer: ReturnType<typeof ask>) => {
  const config = await answer;
  return typeof config === 'object' ? config.region : config;
};
const addAccount = (region: Region, email: string, confirmed = true) =>
  createUser(backend.regions[region], { email, password: 'mow-mow', confirmed });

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
    // Differs from the expected region in each row, so an answer left over from the first sign-up
    // can't pass for the right one. For IE it is AU, while UK is expected.
    const elsewhere = region === 'AU' ? 'US' : 'AU';
    expect(await regionOf(resolve(email))).toBe(404);
    expect(await regionOf(register(email, elsewhere))).toBe(elsewhere);
    await addAccount(elsewhere, email, false);
    expect(await regionOf(resolve(email))).toBe(404);
    // The handler trims and lower-cases the address before hashing it, so this form leads to the
    // same record and replaces its region. The unconfirmed account doesn't tie the address to the
    // first region.
    expect(await regionOf(register(` ${email.toUpperCase()} `, country))).toBe(region);

    const { id } = await addAccount(region, email);
    // A confirmed account now decides: register returns its region before it looks at the country,
    // and leaves the record as it was.
    expect(await regionOf(register(email, elsewhere))).toBe(region);
    expect(await regionOf(resolve(email))).toBe(region);
    // Without the account the country decides again, although the record still names the old
    // region.
    await backend.regions[region].db.query('delete from auth.users where id = $1', [id]);
    expect(await regionOf(register(email, elsewhere))).toBe(elsewhere);
  },
);

// The record only settles which region is asked first. Sam has none, so AU is asked, then UK and
// US together. For the moved address AU is recorded but has no account, and the second round finds
// the US.
test('an account is found where it is, whatever was recorded before', async () => {
  await addAccount('UK', 'sam@example.com');
  expect(await regionOf(resolve('sam@example.com'))).toBe('UK');

  await register('moved@example.com', 'AU');
  await addAccount('US', 'moved@example.com');
  expect(await regionOf(resolve('moved@example.com'))).toBe('US');
});

const GOOGLE_ACCOUNT = `insert into auth.users (email, email_confirmed_at, raw_app_meta_data)
  values ($1, now(), '{"provider": "google"}')`;

test('an account that was made with Google counts in the recorded region alone', async () => {
  const email = 'gail@example.com';
  await backend.regions.AU.db.query(GOOGLE_ACCOUNT, [email]);
  // Nothing is recorded yet, so AU too is asked with byAnyProvider false, and the Google account
  // there doesn't count.
  expect(await regionOf(resolve(email))).toBe(404);
  expect(await regionOf(register(email, 'GB'))).toBe('UK');
  await backend.regions.UK.db.query(GOOGLE_ACCOUNT, [email]);
  expect(await regionOf(resolve(email))).toBe('UK');
  // An account that the owner opens in another region by mistake doesn't count.
  await addAccount('US', email);
  expect(await regionOf(resolve(email))).toBe('UK');
});

test('a region that is down or silent holds up its own people alone', async () => {
  await register('una@example.com', 'GB');
  await addAccount('UK', 'una@example.com');
  await addAccount('US', 'una@example.com');
  await addAccount('US', 'ulf@example.com');
  // A region that never answers is given up after 2000 ms. Una's recorded region is asked outside
  // the catch, so its failure ends her request. For the other two addresses AU is asked first, and
  // the UK's failure counts as "no account".
  backend.faults.next({ at: 'UK' }, 'stall');
  backend.faults.next({ at: 'UK' }, 'cut', { times: Infinity });
  // An error, not the account in the US: there the app would open an empty business.
  expect(await regionOf(resolve('una@example.com'))).toBe(500);
  expect(await regionOf(resolve('ulf@example.com'))).toBe('US');
  expect(await regionOf(register('new@example.com', 'US'))).toBe('US');
});

test('a region is described as the app knows it', async () => {
  const { url, keys } = backend.regions.UK;
  expect(await ask('/config?region=uk')).toEqual({ region: 'UK', url, anonKey: keys.anonKey });
  // The action takes a region's code in either case, not a country's: NZ belongs to the region AU
  // but isn't a code itself.
  expect(await ask('/config?region=NZ')).toBe(404);
});

// The doubled backslash leaves the escape to the JSON parser, which makes a NUL character of it,
// and the pattern for addresses excludes that. An empty address falls short of the minimum of one
// character.
test.each([
  '',
  '{}',
  '{"email":"a\\u0000@example.com","country":"AU"}',
  '{"email":"","country":"AU"}',
  '{"email":"a@example.com","country":7}',
])('the sign-up %j is refused', async (body) => {
  expect(await ask('/register', { method: 'POST', body })).toBe(400);
});

test('nobody goes through a list of addresses, and a phone may ask for its own at each start', async () => {
  const { db } = backend.regions.AU;
  const from = (address: string) => ({ 'cf-connecting-ip': address });
  for (let start = 0; start < 3; start++) await resolve('own@example.com', from('203.0.113.1'));
  // The second and third start find the address already counted for this network, so the hit that
  // each had just added for the sender is taken back.
  const { rows } = await db.query(`select sum(times)::int from rate_hits where kind = 'region_sender'`);
  expect(rows).toEqual([{ sum: 1 }]);

  // Puts the sender at the limit of 100 addresses an hour. A new address from that network is then
  // refused with 400, while another network has its own count and gets the 404 of an unknown
  // address.
  await db.query(`update rate_hits set times = 100 where kind = 'region_sender'`);
  expect(await resolve('next@example.com', from('203.0.113.1'))).toBe(400);
  expect(await resolve('next@example.com', from('203.0.113.2'))).toBe(404);
});

// On the US project, account refuses a question that wasn't sealed with the shared key. The action
// resolve ends before any lookup, as that project lacks the others' URLs.
test('strangers learn nothing from the projects that keep no record', async () => {
  await addAccount('US', 'uma@example.com');
  const asked = { method: 'POST', body: '{"question":"uma@example.com"}' };
  expect(await ask('/account', asked, 'US')).toBe(400);
  expect(await ask('/resolve?email=uma@example.com', undefined, 'US')).toBe(400);
});
