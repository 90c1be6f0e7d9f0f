import { beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';

const backend = freshBackend();
const password = 'mow-the-lawn';
let email = '';
let people = 0;

beforeEach(() => {
  people += 1;
  email = `person${people}@example.com`;
  backend.regions.AU.settings.AUTH_CONFIRM_EMAIL = 'false';
});

async function signedUp() {
  const client = await backend.clientFor();
  const { data, error } = await client.auth.signUp({ email, password });
  if (!data.session) throw error ?? new Error('no session');
  return { client, session: data.session };
}

async function signedIn() {
  const client = await backend.clientFor();
  const { data, error } = await client.auth.signInWithPassword({ email, password });
  if (!data.session) throw error ?? new Error('no session');
  return { client, session: data.session };
}

async function refreshWith(refresh_token: string) {
  const client = await backend.clientFor();
  const { data, error } = await client.auth.refreshSession({ refresh_token });
  return { token: data.session?.refresh_token ?? '', code: error?.code };
}

const letTimePass = () => backend.regions.AU.db.query(`update auth.sessions set recent_refreshes = '{}'`);

test('sign up, sign out and sign in again', async () => {
  const { client, session } = await signedUp();
  expect(session.user).toMatchObject({ email, role: 'authenticated', identities: [{ provider: 'email' }] });
  expect(await client.auth.signOut()).toEqual({ error: null });

  const wrong = await client.auth.signInWithPassword({ email, password: 'mow-the-hedge' });
  expect(wrong.error).toMatchObject({ code: 'invalid_credentials', message: 'Invalid login credentials' });
  const right = await client.auth.signInWithPassword({ email: email.toUpperCase(), password });
  expect(right.data.user?.id).toBe(session.user.id);
  expect((await client.auth.getUser()).data.user?.email).toBe(email);
});

test('an address that has its user already', async () => {
  const { session } = await signedUp();
  const client = await backend.clientFor();
  const again = { email, password: 'other-password' };
  expect((await client.auth.signUp(again)).error?.message).toBe('User already registered');

  backend.regions.AU.settings.AUTH_CONFIRM_EMAIL = 'true';
  const { data, error } = await client.auth.signUp(again);
  expect(error).toBeNull();
  expect(data).toMatchObject({ session: null, user: { email, identities: [] } });
  expect(data.user?.id).not.toBe(session.user.id);
  expect(backend.regions.AU.outbox.list().filter(({ to }) => to === email)).toEqual([]);
  await signedIn();
});

test.each([
  ['short', 'weak_password'],
  ['ü'.repeat(37), 'validation_failed'],
  [password, 'same_password'],
])('%s is refused as a new password', async (newPassword, code) => {
  const { client } = await signedUp();
  expect((await client.auth.updateUser({ password: newPassword })).error?.code).toBe(code);
});

test('a new password signs the other phones out', async () => {
  const { client } = await signedUp();
  const other = await signedIn();
  expect((await client.auth.updateUser({ password: 'trim-the-hedge' })).error).toBeNull();
  expect((await client.auth.getUser()).error).toBeNull();
  expect((await refreshWith(other.session.refresh_token)).code).toBe('refresh_token_not_found');
  await expect(signedIn()).rejects.toThrow('Invalid login credentials');
});

test('data of the user is merged, and null takes a key away', async () => {
  const { client } = await signedUp();
  await client.auth.updateUser({ data: { region: 'AU', referral_code: 'X' } });
  const { data } = await client.auth.updateUser({ data: { referral_code: null, language: 'es' } });
  expect(data.user?.user_metadata).toEqual({ region: 'AU', language: 'es' });
});

test('refreshes at once, and one whose answer got lost, leave the user signed in', async () => {
  const { session } = await signedUp();
  // Opens connections first, so that the refreshes really run at the same time.
  await Promise.all([1, 2, 3].map(() => backend.regions.AU.db.query('select pg_sleep(0.01)')));
  const answers = await Promise.all([1, 2, 3].map(() => refreshWith(session.refresh_token)));
  const [first] = answers;
  expect(first!.token).toBeTruthy();
  expect(new Set(answers.map(({ token }) => token)).size).toBe(1);

  await letTimePass();
  expect(await refreshWith(session.refresh_token)).toEqual(first);
});

test('an old refresh token ends the session, unless it was used just now', async () => {
  const { client, session } = await signedUp();
  const second = await refreshWith(session.refresh_token);
  const third = await refreshWith(second.token);
  expect(await refreshWith(session.refresh_token)).toEqual(third);

  await letTimePass();
  expect((await refreshWith(session.refresh_token)).code).toBe('refresh_token_already_used');
  expect((await refreshWith(third.token)).code).toBe('refresh_token_not_found');
  expect((await client.auth.getUser()).error?.name).toBe('AuthSessionMissingError');
});

test.each([
  ['global', { here: false, there: false }],
  ['local', { here: false, there: true }],
  ['others', { here: true, there: false }],
] as const)('sign out with scope "%s"', async (scope, expected) => {
  const here = await signedUp();
  const there = await signedIn();
  expect(await here.client.auth.signOut({ scope })).toEqual({ error: null });

  const isAlive = async ({ session }: typeof here) => {
    const asker = await backend.clientFor();
    const { error } = await asker.auth.getUser(session.access_token);
    const { token } = await refreshWith(session.refresh_token);
    expect(!error).toBe(Boolean(token));
    return !error;
  };
  expect({ here: await isAlive(here), there: await isAlive(there) }).toEqual(expected);
});

test('an expired access token is refused, and its session can be refreshed', async () => {
  const { settings } = backend.regions.AU;
  settings.AUTH_ACCESS_TOKEN_SECONDS = '-10';
  const { session } = await signedUp();
  delete settings.AUTH_ACCESS_TOKEN_SECONDS;
  const client = await backend.clientFor();
  expect((await client.auth.getUser(session.access_token)).error?.code).toBe('bad_jwt');
  expect((await refreshWith(session.refresh_token)).token).toBeTruthy();
});

test("another region's key and tokens are refused", async () => {
  const { session } = await signedUp();
  const { url, keys } = backend.regions.US;
  const ask = (apikey: string) =>
    fetch(`${url}/auth/v1/user`, { headers: { apikey, authorization: `Bearer ${session.access_token}` } });
  expect((await ask(backend.regions.AU.keys.anonKey)).status).toBe(401);
  expect(await (await ask(keys.anonKey)).json()).toMatchObject({ code: 'bad_jwt' });
});

const deep = (levels: number) => '{"a":'.repeat(levels) + '1' + '}'.repeat(levels);
test.each([
  ['no JSON', 'signup', '{"email"'],
  ['nothing', 'signup', ''],
  ['null', 'token?grant_type=password', 'null'],
  ['an object for an address', 'token?grant_type=password', '{"email":{"$ne":1},"password":"x"}'],
  ['a NUL in the address', 'token?grant_type=password', '{"email":"a\\u0000b","password":"x"}'],
  ['an unknown grant', 'token?grant_type=magic', '{}'],
  ['a forged refresh token', 'token?grant_type=refresh_token', '{"refresh_token":"a.1e1.b"}'],
  ['a NUL in the data', 'signup', '{"email":"nul@example.com","password":"mow-it","data":{"a":"\\u0000"}}'],
  ['half a character', 'signup', '{"email":"half@example.com","password":"mow-it","data":{"a":"\\ud800"}}'],
  ['depth', 'signup', `{"email":"deep@example.com","password":"mow-it","data":${deep(20_000)}}`],
  ['a list for data', 'signup', '{"email":"list@example.com","password":"mow-it","data":[1]}'],
  ['no such type', 'verify', '{"type":"toString","token_hash":"x"}'],
])('%s in a request gets a 400', async (_case, path, body) => {
  const { url, keys } = backend.regions.AU;
  const answer = await fetch(`${url}/auth/v1/${path}`, {
    method: 'POST',
    headers: { apikey: keys.anonKey },
    body,
  });
  expect(answer.status).toBe(400);
  expect(await answer.json()).toMatchObject({ code: expect.any(String), message: expect.any(String) });
});

test.each([
  ['AUTH_REQUESTS_PER_MINUTE', 'over_request_rate_limit', /^Request rate limit reached$/],
  ['AUTH_MAILS_PER_HOUR', 'over_email_send_rate_limit', /^email rate limit exceeded$/],
  ['AUTH_MAIL_INTERVAL_SECONDS', 'over_email_send_rate_limit', /only request this after \d+ seconds/],
])('%s is kept', async (setting, code, message) => {
  const { settings } = backend.regions.AU;
  Object.assign(settings, {
    AUTH_CONFIRM_EMAIL: 'true',
    AUTH_MAIL_INTERVAL_SECONDS: '0',
    [setting]: setting.includes('INTERVAL') ? '60' : '0',
  });
  const client = await backend.clientFor();
  await client.auth.signUp({ email, password });
  const { error } = await client.auth.signUp({ email, password });
  delete settings[setting];
  expect(error).toMatchObject({ status: 429, code, message: expect.stringMatching(message) });
});
