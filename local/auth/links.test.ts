import { createClient } from '@supabase/supabase-js';
import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';

const backend = freshBackend();
const password = 'mow-the-lawn';
const redirectTo = 'http://localhost:4600/reset-password';
let email = '';
let people = 0;

beforeEach(() => {
  backend.regions.AU.settings.AUTH_MAIL_INTERVAL_SECONDS = '0';
  people += 1;
  email = `person${people}@example.com`;
});

/** A client as in the app. Links and providers give it a code, which it trades for a session with its own secret. */
function codeClient() {
  const { url, keys } = backend.regions.AU;
  return createClient(url, keys.anonKey, { auth: { flowType: 'pkce', autoRefreshToken: false } });
}

function lastMail(to = email) {
  const { outbox, url } = backend.regions.AU;
  const { body } = outbox.list().find((mail) => mail.to === to)!;
  const { searchParams } = new URL(/http\S+/.exec(body)![0]);
  const token_hash = searchParams.get('token_hash')!;
  const query = { token: token_hash, type: searchParams.get('type')!, redirect_to: searchParams.get('to')! };
  return {
    token_hash,
    /** The service's own link for the same token, which our mails avoid. */
    ownLink: `${url}/auth/v1/verify?${new URLSearchParams(query)}`,
    code: /\d{6}$/m.exec(body)![0],
  };
}

/** Returns the page that the link leads to, and the values that it brings. */
async function open(link: string) {
  const answer = await fetch(link, { redirect: 'manual' });
  const page = new URL(answer.headers.get('location')!);
  const brought = new URLSearchParams(page.hash.slice(1) || page.search);
  return { page: page.href.split(/[?#]/)[0], brought: Object.fromEntries(brought) };
}

async function confirmedUser() {
  const client = codeClient();
  await client.auth.signUp({ email, password });
  await client.auth.verifyOtp({ type: 'signup', email, token: lastMail().code });
  return client;
}

test('a new address is confirmed by its link, once', async () => {
  const client = await backend.clientFor();
  const { data } = await client.auth.signUp({ email, password, options: { emailRedirectTo: redirectTo } });
  expect(data).toMatchObject({ session: null, user: { email } });
  const early = await client.auth.signInWithPassword({ email, password });
  expect(early.error).toMatchObject({ code: 'email_not_confirmed', message: 'Email not confirmed' });

  const { ownLink } = lastMail();
  const { page, brought } = await open(ownLink);
  expect(page).toBe(redirectTo);
  expect((await client.auth.getUser(brought.access_token)).data.user?.email).toBe(email);
  expect((await open(ownLink)).brought).toMatchObject({ error: 'access_denied', error_code: 'otp_expired' });
  expect((await client.auth.signInWithPassword({ email, password })).error).toBeNull();
});

test('whatever page a stranger asks for, the link in our mail leads to the app', async () => {
  const bill = { emailRedirectTo: 'http://localhost:4600/invoice?t=made-up&' };
  await (await backend.clientFor()).auth.signUp({ email, password, options: bill });
  const { body } = backend.regions.AU.outbox.list().find(({ to }) => to === email)!;
  expect(body).toContain('\nhttp://localhost:4600/?token_hash=');
});

test('a sign-up is repeated by someone else: they learn nothing, and the first password stays', async () => {
  const client = await backend.clientFor();
  await client.auth.signUp({ email, password, options: { data: { phone: '0400 000 000' } } });
  const { data } = await client.auth.signUp({ email, password: 'other-password' });
  expect(data.user?.user_metadata).toEqual({});
  await open(lastMail().ownLink);
  expect((await client.auth.signInWithPassword({ email, password })).error).toBeNull();
});

test('a password is reset through a link that only the asking app can use', async () => {
  await confirmedUser();
  const client = codeClient();
  await client.auth.signInWithOtp({ email });
  const olderMail = lastMail();
  await client.auth.resetPasswordForEmail(email, { redirectTo });
  const { page, brought } = await open(lastMail().ownLink);
  expect({ page, keys: Object.keys(brought) }).toEqual({ page: redirectTo, keys: ['code'] });

  const { error } = await client.auth.exchangeCodeForSession(brought.code!);
  expect(error).toBeNull();
  expect((await client.auth.updateUser({ password: 'trim-the-hedge' })).error).toBeNull();
  const signIn = await codeClient().auth.signInWithPassword({ email, password: 'trim-the-hedge' });
  expect(signIn.error).toBeNull();
  expect((await open(olderMail.ownLink)).brought.error_code).toBe('otp_expired');
});

test.each([
  ['from another app', 'bad_code_verifier'],
  ['used before', 'flow_state_not_found'],
  ['too old', 'flow_state_expired'],
])('a code %s brings no session', async (problem, expected) => {
  await confirmedUser();
  const client = codeClient();
  await client.auth.signInWithOtp({ email });
  const { brought } = await open(lastMail().ownLink);
  const exchange = (code_verifier: string) =>
    fetch(`${backend.regions.AU.url}/auth/v1/token?grant_type=pkce`, {
      method: 'POST',
      headers: { apikey: backend.regions.AU.keys.anonKey },
      body: JSON.stringify({ auth_code: brought.code, code_verifier }),
    });
  if (problem === 'used before') await client.auth.exchangeCodeForSession(brought.code!);
  if (problem === 'too old') {
    await backend.regions.AU.db.query(`update auth.flow_codes set created_at = now() - interval '6 minutes'`);
  }
  expect(await (await exchange('a'.repeat(64))).json()).toMatchObject({ code: expected });
});

test('codes and links of a mail expire, and the next mail replaces them', async () => {
  const client = await backend.clientFor();
  await client.auth.signInWithOtp({ email });
  const first = lastMail();
  await client.auth.resend({ type: 'signup', email });
  const verify = (token: string) => client.auth.verifyOtp({ type: 'email', email, token });
  expect((await open(first.ownLink)).brought.error_code).toBe('otp_expired');

  const { token_hash, code } = lastMail();
  const age = (time: string) =>
    backend.regions.AU.db.query(`update auth.one_time_tokens set created_at = now() - $1::interval`, [time]);
  await age('61 minutes');
  expect((await verify(code)).error?.code).toBe('otp_expired');
  await age('59 minutes');
  const { data } = await client.auth.verifyOtp({ type: 'signup', token_hash });
  expect(data.session?.user.email).toBe(email);
});

test('any look at the own link of the service uses it up', async () => {
  await (await backend.clientFor()).auth.signInWithOtp({ email });
  const { ownLink } = lastMail();
  await fetch(ownLink, { method: 'HEAD', redirect: 'manual' });
  expect((await open(ownLink)).brought.error_code).toBe('otp_expired');
});

test('nobody is told whether an address has a user', async () => {
  const client = await backend.clientFor();
  expect((await client.auth.resetPasswordForEmail(email)).error).toBeNull();
  expect((await client.auth.resend({ type: 'signup', email })).error).toBeNull();
  const { error } = await client.auth.signInWithOtp({ email, options: { shouldCreateUser: false } });
  expect(error?.code).toBe('otp_disabled');
  expect(backend.regions.AU.outbox.list().filter(({ to }) => to === email)).toEqual([]);
});

test('both addresses agree to a new one, also when their links are opened at once', async () => {
  const client = await confirmedUser();
  const newEmail = `new-${email}`;
  const { data } = await client.auth.updateUser({ email: newEmail });
  expect(data.user).toMatchObject({ email, new_email: newEmail });
  // Opens connections first, so that both links are really used at the same time.
  await Promise.all([1, 2, 3].map(() => backend.regions.AU.db.query('select pg_sleep(0.01)')));
  await Promise.all([open(lastMail(email).ownLink), open(lastMail(newEmail).ownLink)]);
  expect((await client.auth.getUser()).data.user).toMatchObject({ email: newEmail });
  expect((await client.auth.updateUser({ email: 'person1@example.com' })).error?.code).toBe('email_exists');
});

test('one address alone changes nothing', async () => {
  const client = await confirmedUser();
  await client.auth.updateUser({ email: `new-${email}` });
  const { brought } = await open(lastMail(`new-${email}`).ownLink);
  expect(brought.message).toContain('confirm link sent to the other email');
  expect((await client.auth.getUser()).data.user?.email).toBe(email);
});

const site = 'http://localhost:4600/';
test.each([
  ['tavrel://auth-callback', 'tavrel://auth-callback'],
  ['http://localhost:8081/x', 'http://localhost:8081/x'],
  ['https://evil.example/', site],
  ['http://localhost@evil.example/', site],
  ['http://localhost.evil.example/', site],
  ['javascript:alert(1)', site],
  ['//evil.example', site],
])('a link that asks for %s leads to %s', async (wanted, expected) => {
  const { url } = backend.regions.AU;
  const query = new URLSearchParams({ token: 'unknown', type: 'signup', redirect_to: wanted });
  expect((await open(`${url}/auth/v1/verify?${query}`)).page).toBe(expected);
});

async function continueAs(address: string, authorizeUrl: string) {
  const page = await (await fetch(authorizeUrl)).text();
  const fields = [...page.matchAll(/type="hidden" name="(.+?)" value="(.*?)"/g)].map(([, name, value]) => [
    name!,
    value!,
  ]);
  const query = new URLSearchParams([...fields, ['email', address]]);
  return open(`${new URL('callback', authorizeUrl)}?${query}`);
}

test('a provider brings the phone app its user, and the same one the next time', async () => {
  const signIn = async (provider: 'google' | 'apple') => {
    const client = codeClient();
    const options = { redirectTo: 'tavrel://auth-callback', skipBrowserRedirect: true };
    const { data } = await client.auth.signInWithOAuth({ provider, options });
    const { page, brought } = await continueAs(email, data.url!);
    expect(page).toBe('tavrel://auth-callback');
    return (await client.auth.exchangeCodeForSession(brought.code!)).data.user!;
  };
  const { id } = await signIn('google');
  const again = await signIn('apple');
  expect(again).toMatchObject({ id, email, app_metadata: { providers: ['google', 'apple'] } });
});

test("a stranger's unconfirmed password doesn't open the account that a provider confirms", async () => {
  const client = codeClient();
  await client.auth.signUp({ email, password });
  const { data } = await client.auth.signInWithOAuth({ provider: 'google' });
  await continueAs(email, data.url!);
  expect((await client.auth.signInWithPassword({ email, password })).error?.code).toBe('invalid_credentials');
});
