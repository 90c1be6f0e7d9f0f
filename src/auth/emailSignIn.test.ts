/*
 * Runs the email sign-in and the mail for a new password against a local backend with several
 * regions, and checks the text returned and the region in which the session ends. The setup gives
 * one address different passwords in different regions, so the password that works shows which
 * account was opened. Before each test the phone is signed out and put back in AU without faults,
 * but passwords set earlier stay.
 */
import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { initRegionalClient, switchClientToRegion } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion, type Region } from '@/core/backend/state';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { hashPassword } from '../../local/auth/passwords.ts';
import type { Fault, Match } from '../../local/faults.ts';
import { freshBackend, REGION_RESOLVER } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { sendResetPassword, signInWithEmail } from './emailSignIn';

/**
 * Vitest moves `vi.mock` above the imports, so the object that its factory uses has to be hoisted
 * as well. Tests change `region` to move the phone to another country.
 */
const phone = vi.hoisted(() => ({ region: 'AU' }));
vi.mock('@/platform/locale', () => ({
  getDeviceLocales: () => [{ regionCode: phone.region }],
  getCalendarTimezone: () => null,
}));

const backend = freshBackend();
// The region resolver answers AU for each of these addresses.
const { owner, office, crew } = people;

/**
 * Writes the hash straight into the region's table. It is an update, so the account must already
 * exist there; for an unknown address nothing changes.
 */
async function setPassword(region: Region, email: string, password: string) {
  const setup = backend.regions[region];
  await setup.db.query('update auth.users set encrypted_password = $2 where email = $1', [
    email,
    await hashPassword(setup, password),
  ]);
}

beforeAll(async () => {
  await initRegionalClient();
  await setPassword('AU', owner.email, 'aussie');
  await setPassword('US', owner.email, 'yankee');
  // The address is unconfirmed in every region, and the password set below is right in both AU and
  // US. The refusal can therefore only be about the confirmation.
  for (const { db } of Object.values(backend.regions)) {
    await db.query('update auth.users set email_confirmed_at = null where email = $1', [office.email]);
  }
  await setPassword('AU', office.email, 'aussie');
  await setPassword('US', office.email, 'aussie');
});
beforeEach(async () => {
  // Faults go first, so that none from the last test can hit the sign-out and the switch below.
  backend.faults.reset();
  phone.region = 'AU';
  await getClient().auth.signOut({ scope: 'local' });
  await switchClientToRegion(bundledConfig('AU'));
});

/**
 * The fault stays until `reset`, however many requests a sign-in makes.
 */
const broken = (match: Match, fault: Fault) => backend.faults.next(match, fault, { times: Infinity });
const signInService: Match = { path: '/auth/v1/token' };

// The columns after the name are the phone's country, address, password, key of the expected text,
// and region signed in to. The resolver says AU for the owner, yet "yankee" opens the US account
// on a US phone, because that phone's own region is tried too. On a GB phone US isn't tried, so
// the same password is refused.
test.each([
  ['where the account lives', 'AU', owner.email, 'aussie', null, 'AU'],
  ['in the US on a phone from there, though recorded elsewhere', 'US', owner.email, 'yankee', null, 'US'],
  ['nowhere else on other phones', 'GB', owner.email, 'yankee', 'auth.incorrectCredentials', null],
  [
    'nowhere with an address that nobody has',
    'AU',
    'new@test.example',
    'aussie',
    'auth.incorrectOrNew',
    null,
  ],
  ['nowhere before the address is confirmed', 'US', office.email, 'aussie', 'auth.emailUnconfirmed', null],
  ['nowhere without a password', 'AU', owner.email, '', 'auth.fillAll', null],
] as const)('an owner signs in %s', async (_case, region, email, password, failure, signedInAt) => {
  phone.region = region;
  // The blanks around the address check the trimming. In the rows that succeed `failure` is null,
  // which is also what a successful sign-in returns.
  expect(await signInWithEmail(` ${email} `, password)).toBe(failure && t(failure));
  const { session } = (await getClient().auth.getSession()).data;
  expect([session?.user.email, session && getRegion()]).toEqual([signedInAt ? email : undefined, signedInAt]);
});

test('while the resolver is down, every region is tried', async () => {
  broken(REGION_RESOLVER, { status: 503 });
  expect(await signInWithEmail(owner.email, 'aussie')).toBeNull();
  // With no resolver answer and a refusal from all regions, the text has to allow for an address
  // that is new, not just for a wrong password.
  expect(await signInWithEmail(owner.email, 'nowhere')).toBe(t('auth.incorrectOrNew'));
});

test('while the Australian project is down, and with it the resolver, others sign in', async () => {
  await setPassword('UK', crew.email, 'briton');
  broken({ at: 'AU' }, 'cut');
  expect(await signInWithEmail(crew.email, 'briton')).toBeNull();
  expect(getRegion()).toBe('UK');
  // "aussie" was set for the owner in AU only, which is cut off. The refusals of other regions
  // must not make the user believe that the password is wrong.
  expect(await signInWithEmail(owner.email, 'aussie')).toBe(t('common.connectionRetry'));
});

test.each([
  ['no network', [REGION_RESOLVER, signInService], 'cut', 'common.connectionRetry'],
  ['a sign-in service that is silent', [signInService], 'stall', 'auth.connectionBody'],
  ['a sign-in service that is down', [signInService], { status: 503 }, 'auth.connectionBody'],
] as const)('with %s the user reads to check the connection', async (_case, matches, fault, failure) => {
  for (const match of matches) broken(match, fault);
  // Only the timeouts are faked, so that the limit of a silent request can pass without real
  // waiting.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let outcome: string | null | undefined;
  void signInWithEmail(owner.email, 'aussie').then((told) => (outcome = told));
  // The sign-in isn't awaited above, as with a clock that stands still it might never end. Each
  // turn moves the clock by one second and lets promises settle, so the 15,000 ms of `AUTH_MS`
  // take 15 turns.
  while (outcome === undefined) await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  expect(outcome).toBe(t(failure));
});

test('whose phone can store nothing is not sent to check the connection', async () => {
  // Address and password are right here, so it is storing that fails. The spy has to be removed at
  // the end, or later tests couldn't store anything either.
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('disk full'));
  expect(await signInWithEmail(owner.email, 'aussie')).toBe(t('auth.notStored'));
  vi.mocked(storage.set).mockRestore();
});

test('a link for a new password is mailed where the account lives, or may live', async () => {
  const mailsTo = (email: string) =>
    Object.values(backend.regions).map(({ outbox }) => outbox.list().filter(({ to }) => to === email).length);
  expect(await sendResetPassword(owner.email)).toBeNull();
  // The resolver knows the region, so one mail is sent. Below it is down, and each of the three
  // regions gets the request.
  expect(mailsTo(owner.email)).toEqual([1, 0, 0]);

  broken(REGION_RESOLVER, { status: 503 });
  expect(await sendResetPassword(crew.email)).toBeNull();
  expect(mailsTo(crew.email)).toEqual([1, 1, 1]);
  for (const [status, message, told] of [
    [429, 'email rate limit exceeded', t('auth.tooManyAttempts')],
    [500, 'Error sending recovery email', t('auth.resendLater')],
  ] as const) {
    // Only US refuses, while the other two can still send their mail. One refusal is enough for
    // the user to be told.
    backend.faults.next({ at: 'US', path: '/auth/v1/recover' }, { status, body: { message } });
    expect(await sendResetPassword(crew.email)).toBe(told);
  }
});
