import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { initRegionalClient, switchClientToRegion } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion } from '@/core/backend/state';
import { t } from '@/i18n/messages';
import { updates } from '@/platform/updates';
import { createUser } from '../../local/auth/users.ts';
import { freshBackend, REGION_RESOLVER } from '../../tests/support/backend.ts';
import { sendResetPassword } from './emailSignIn';
import { resendConfirmation, signUp } from './signUp';

const backend = freshBackend();
const reload = vi.spyOn(updates, 'reload').mockResolvedValue();

beforeAll(initRegionalClient);
beforeEach(async () => {
  backend.faults.reset();
  for (const { settings } of Object.values(backend.regions)) settings.AUTH_CONFIRM_EMAIL = 'false';
  await getClient().auth.signOut({ scope: 'local' });
  await switchClientToRegion(bundledConfig('AU'));
  reload.mockClear();
});

const newOwner = (email: string, country: string, password = 'mow-mow') => ({
  email: ` ${email} `,
  password,
  country,
  referralCode: ' MOW5 ',
});
const signedInUser = async () => (await getClient().auth.getSession()).data.session?.user;

test.each([
  // The app uses the region AU at first. It restarts when another region replaces that.
  ['NZ', 'AU', 0],
  ['IE', 'UK', 1],
  ['CA', 'US', 1],
])('a business in %s gets its account in the region %s', async (country, region, reloads) => {
  const email = `new.${country}@test.example`.toLowerCase();
  expect(await signUp(newOwner(email, country))).toBe('signed_in');
  expect(await signedInUser()).toMatchObject({
    email,
    user_metadata: { region, business_country: country, referral_code: 'MOW5' },
  });
  expect(reload).toHaveBeenCalledTimes(reloads);
});

test('an American business whose address is known elsewhere is signed in there, or starts at home', async () => {
  const email = 'ann@test.example';
  await createUser(backend.regions.AU, { email, password: 'mow-mow' });
  expect(await signUp(newOwner(email, 'US'))).toBe('signed_in');
  expect([(await signedInUser())?.email, getRegion()]).toEqual([email, 'AU']);

  expect(await signUp(newOwner(email, 'US', 'other-password'))).toBe('signed_in');
  expect([(await signedInUser())?.email, getRegion()]).toEqual([email, 'US']);
});

test.each([
  ['says so', 'false'],
  ['keeps it to itself', 'true'],
])('who has an account already signs in, or is sent to, when the service %s', async (_case, confirms) => {
  backend.regions.UK.settings.AUTH_CONFIRM_EMAIL = confirms;
  const email = `ian.${confirms}@test.example`;
  await createUser(backend.regions.UK, { email, password: 'mow-mow' });
  expect(await signUp(newOwner(email, 'GB', 'forgotten'))).toBe('account_exists');
  expect(await signedInUser()).toBeUndefined();
  expect(await signUp(newOwner(email, 'GB'))).toBe('signed_in');
  expect((await signedInUser())?.email).toBe(email);
});

test('who signs up again before confirming is told that the first password counts', async () => {
  backend.regions.AU.settings.AUTH_CONFIRM_EMAIL = 'true';
  const twice = [
    await signUp(newOwner('kay@test.example', 'AU')),
    await signUp(newOwner('kay@test.example', 'AU')),
  ];
  expect(twice).toEqual(['confirm_email', 'confirm_earlier']);
  expect(await resendConfirmation('kay@test.example')).toBe(t('auth.resendWait'));
  // A link for a new password is another kind of mail, so it needn't wait for the first.
  expect(await sendResetPassword('kay@test.example')).toBeNull();
  expect(await sendResetPassword('kay@test.example')).toBe(t('auth.resendWait'));

  const email = 'lee@test.example';
  await createUser(backend.regions.AU, { email, password: 'mow-mow', confirmed: false });
  await backend.regions.AU.db.query(
    `update auth.users set created_at = now() - interval '1 hour' where email = $1`,
    [email],
  );
  expect(await signUp(newOwner(email, 'AU', 'other-password'))).toBe('confirm_earlier');
});

test.each(['nia@mail', 'nia@gamil.com'])('who mistypes the address as %s is told so', async (email) => {
  backend.regions.AU.settings.AUTH_CONFIRM_EMAIL = 'true';
  expect(await signUp(newOwner(email, 'AU'))).toEqual({ refusal: t('settings.enterValidEmail') });
});

test('the account is made also while the resolver is down', async () => {
  backend.faults.next(REGION_RESOLVER, { status: 503 }, { times: 2 });
  expect(await signUp(newOwner('rob@test.example', 'GB'))).toBe('signed_in');
  expect(getRegion()).toBe('UK');
});

test('who signs up while the mail server is down is not sent to check the connection', async () => {
  const body = { message: 'Error sending confirmation email' };
  backend.faults.next({ path: '/auth/v1/signup' }, { status: 500, body });
  expect(await signUp(newOwner('sam@test.example', 'AU'))).toEqual({ refusal: t('auth.resendLater') });
});

test('without a network no account is refused, as nobody was asked', async () => {
  backend.faults.next({ path: '/auth/v1/signup' }, 'cut');
  await expect(signUp(newOwner('sue@test.example', 'AU'))).rejects.toThrow();
});
