import { beforeEach, expect, test } from 'vitest';
import { useBackend } from '../../tests/support/backend.ts';

const backend = useBackend();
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

test('two refreshes at once leave the user signed in', async () => {
  const { client, session } = await signedUp();
  const refresh = async () => {
    const other = await backend.clientFor();
    const { data } = await other.auth.refreshSession({ refresh_token: session.refresh_token });
    return data.session?.refresh_token;
  };
  const [first, second] = await Promise.all([refresh(), refresh()]);
  expect(first).toBeTruthy();
  expect(second).toBe(first);
  const next = await client.auth.refreshSession({ refresh_token: first! });
  expect(next.error).toBeNull();
});
