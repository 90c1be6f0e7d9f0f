/*
 * Runs the sign-in with Google or Apple against a local backend with several regions, and checks
 * in which region each user ends up and whether the account counts as new. A fake replaces the
 * provider's page, and accounts are aged in the database instead of by waiting. Accounts outlive a
 * test, so the tests use different addresses. The tables at the end check the reading of return
 * addresses, the age limit and the choice of country.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { initRegionalClient } from '@/core/backend/client';
import { bundledConfig, getClient, type Region } from '@/core/backend/state';
import { createUser } from '../../local/auth/users.ts';
import { sendRequests, storeSecrets } from '../../local/scheduler.ts';
import { freshBackend, REGION_RESOLVER } from '../../tests/support/backend.ts';
import {
  countryForRegion,
  isFreshAccount,
  type OAuthProvider,
  type OAuthSignInDeps,
  parseOAuthReturn,
  signInWithOAuthProvider,
} from './oauth';
import { checkAppleStaysConnected } from './appleSignIn';
import { oauthSteps } from './oauthSteps';

const backend = freshBackend();
beforeAll(initRegionalClient);
beforeEach(() => backend.faults.reset());

/** Signs in as a user who enters this address on the provider's page. */
function signInAs(
  email: string,
  country: string,
  { provider = 'google', ...changes }: Partial<OAuthSignInDeps> & { provider?: OAuthProvider } = {},
) {
  async function openAuth(url: string) {
    // Going straight to the callback skips the provider's page but keeps the query of the start
    // address. The address set below stands for what the user would enter there.
    const page = new URL(url.replace('/authorize', '/callback'));
    page.searchParams.set('email', email);
    // The redirect leads to the app's own scheme, which `fetch` can't follow. Its target is the
    // return address that the sign-in expects.
    const answer = await fetch(page, { redirect: 'manual' });
    return { type: 'success', url: answer.headers.get('location')! };
  }
  // `changes` comes last, so a test can replace any step, even `openAuth`.
  return signInWithOAuthProvider(provider, { ...oauthSteps(country), openAuth, ...changes });
}

/**
 * An hour is far beyond the 120,000 ms for which an account counts as fresh.
 */
async function anHourPasses() {
  for (const { db } of Object.values(backend.regions)) {
    await db.query(`update auth.users set created_at = created_at - interval '1 hour'`);
  }
}

const signedIn = (region: Region, isNew = false) => ({ kind: 'signed_in', region, isNew });

// From NZ the first pass makes an empty account in AU, and the lookup then leads to UK. An hour
// later that AU account is old by its date, and only the mark `region_undecided` keeps the sign-in
// from opening it.
test('an account elsewhere is found, also once the one made on the way there is old', async () => {
  const email = 'una@test.example';
  await createUser(backend.regions.UK, { email, password: 'mow-mow' });
  expect(await signInAs(email, 'NZ')).toEqual(signedIn('UK'));
  await anHourPasses();
  expect(await signInAs(email, 'NZ')).toEqual(signedIn('UK'));
  expect((await getClient().auth.getUser()).data.user?.email).toBe(email);
});

test('who has long signed in somewhere stays there, whatever the resolver says', async () => {
  const email = 'ulf@test.example';
  expect(await signInAs(email, 'AU')).toEqual(signedIn('AU', true));
  await anHourPasses();
  // The lookup now names UK, but an account that isn't fresh is opened where it is.
  const lookupRegion = async () => ({ status: 'mapped' as const, config: bundledConfig('UK') });
  expect(await signInAs(email, 'AU', { lookupRegion })).toEqual(signedIn('AU'));
});

test('a sign-in without the resolver fails, and the next one decides as if it were the first', async () => {
  const email = 'ned@test.example';
  backend.faults.next(REGION_RESOLVER, { status: 503 }, { times: 2 });
  // Without a lookup nobody knows whether the fresh account is in the right region, so the session
  // is dropped.
  expect(await signInAs(email, 'US')).toEqual({ kind: 'failed', reason: 'resolver_unavailable' });
  await anHourPasses();
  expect(await signInAs(email, 'US')).toEqual(signedIn('US', true));
  // The mark has to be gone once the region is settled, or the account would count as fresh for
  // good.
  expect((await getClient().auth.getUser()).data.user?.user_metadata).toEqual({});
});

test('who has an account signs in while the resolver is down', async () => {
  const email = 'ola@test.example';
  expect(await signInAs(email, 'GB')).toEqual(signedIn('UK', true));
  await anHourPasses();
  // This cuts off the resolver along with AU. The account in UK is no longer fresh, so a failed
  // lookup doesn't keep the user out.
  backend.faults.next({ at: 'AU' }, 'cut', { times: Infinity });
  expect(await signInAs(email, 'GB')).toEqual(signedIn('UK'));
});

test('a resolver that keeps sending the user on ends the sign-in', async () => {
  const regions: Region[] = ['US', 'UK'];
  // The first pass in AU is sent to US, and the second in US is sent to UK. Two passes are the
  // limit, so the sign-in ends there.
  const lookupRegion = async () => ({ status: 'mapped' as const, config: bundledConfig(regions.shift()!) });
  expect(await signInAs('ron@test.example', 'AU', { lookupRegion })).toEqual({
    kind: 'failed',
    reason: 'region_mismatch',
  });
});

test('deleting the account ends "Sign in with Apple", unless the backend was never told of it', async () => {
  const region = backend.regions.AU;
  const { apple } = region;
  await storeSecrets(region);
  const app = { provider: 'apple' } as const;
  const [told, untold] = ['tess@test.example', 'udo@test.example'];
  // The token of this user never reaches the backend. The sign-in succeeds all the same, as it
  // doesn't wait for the token to be stored.
  backend.faults.next({ path: /keep-apple-sign-in/ }, 'cut');
  expect(await signInAs(untold, 'AU', app)).toEqual(signedIn('AU', true));
  expect(await checkAppleStaysConnected()).toBe(true);
  await signInAs('gus@test.example', 'AU');
  expect(await checkAppleStaysConnected()).toBe(false);

  // Each sign-in gets another token, but revoking the last one is enough.
  for (const _ of [1, 2]) await signInAs(told, 'AU', app);
  // The token is stored in the background after the sign-in has returned, so the check is repeated
  // until it holds.
  await vi.waitFor(async () => expect(await checkAppleStaysConnected()).toBe(false));
  expect(apple.connected()).toEqual([untold, told]);
  await getClient().rpc('delete_user_account', { p_reason: 'trying', p_details: '' }).throwOnError();
  await sendRequests(region);
  await vi.waitFor(() => expect(apple.connected()).toEqual([untold]), 10_000);
});

// In the refused case the description wins over both error codes, and its plus signs and `%21` are
// decoded. The last address carries a code, but it doesn't start with our redirect address, so the
// code is never used.
test.each([
  ['left', { type: 'dismiss' }, { kind: 'cancelled' }],
  [
    'refused',
    {
      type: 'success',
      url: 'tavrel://auth-callback?error=access_denied&error_description=Not+you%21#error=x',
    },
    { kind: 'failed', reason: 'Not you!' },
  ],
  [
    'led elsewhere',
    { type: 'success', url: 'https://elsewhere.example?code=1' },
    { kind: 'failed', reason: 'bad_return_url' },
  ],
])('a page that was %s signs nobody in', async (_case, outcome, expected) => {
  expect(await signInAs('eve@test.example', 'AU', { openAuth: async () => outcome })).toEqual(expected);
});

// `%2B` becomes a plus and a plus becomes a blank, while `%zz` can't be decoded and stays as it
// is. Without a `?` or `#` nothing is read. Pieces without a name or an equals sign are dropped.
test.each([
  [
    'a://b?code=1%2B2#access_token=x+y&refresh_token=%zz',
    { code: '1+2', accessToken: 'x y', refreshToken: '%zz' },
  ],
  ['a://b&code=1', {}],
  ['a://b?code&=1&error=denied', { error: 'denied' }],
])('%s brings %j', (url, expected) => {
  expect(parseOAuthReturn(url)).toEqual(expected);
});

// The first account is 119,999 ms old and still fresh; the second is exactly 120,000 ms old and
// isn't. A date that can't be parsed gives NaN, which is below no limit.
test.each([
  ['2025-04-10T07:00:00.001Z', true],
  ['2025-04-10T07:00:00.000Z', false],
  ['', false],
])('two minutes later an account made at "%s" is fresh: %s', (created_at, expected) => {
  const user = { created_at, user_metadata: {} };
  expect(isFreshAccount(user, Date.parse('2025-04-10T07:02:00Z'))).toBe(expected);
});

// The phone's country is kept only if it belongs to the region, as NZ does to AU. Otherwise the
// region's home country is used, which is GB for UK.
test.each([
  ['AU', 'NZ', 'NZ'],
  ['UK', 'NZ', 'GB'],
  ['US', 'IE', 'US'],
] as const)('a new address in %s on a phone from %s is registered in %s', (region, phone, expected) => {
  expect(countryForRegion(region, phone)).toBe(expected);
});
