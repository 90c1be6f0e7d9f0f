import { createClient } from '@supabase/supabase-js';
import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';

const backend = freshBackend();

function adminWith(key: string) {
  const { url, keys } = backend.regions.AU;
  const headers = { Authorization: `Bearer ${key}` };
  return createClient(url, keys.anonKey, { global: { headers } }).auth.admin;
}
const service = () => adminWith(backend.regions.AU.keys.serviceRoleKey);

test('the service key makes, finds, changes and removes users', async () => {
  const admin = service();
  const email = 'cora@example.com';
  const made = await admin.createUser({ email, password: 'mow-the-lawn', email_confirm: true });
  const id = made.data.user!.id;
  const client = await backend.clientFor();
  const session = await client.auth.signInWithPassword({ email, password: 'mow-the-lawn' });
  expect(session.data.user?.id).toBe(id);
  expect((await admin.createUser({ email, password: 'mow-the-lawn' })).error?.code).toBe('email_exists');

  await admin.updateUserById(id, { password: 'trim-the-hedge', app_metadata: { crew: true } });
  expect((await client.auth.getUser()).error?.name).toBe('AuthSessionMissingError');
  expect((await admin.getUserById(id)).data.user).toMatchObject({
    email,
    app_metadata: { crew: true, provider: 'email' },
  });
  expect((await client.auth.signInWithPassword({ email, password: 'trim-the-hedge' })).error).toBeNull();

  const { data } = await admin.listUsers({ page: 1, perPage: 2 });
  expect(data).toMatchObject({ users: [{ id }, {}], nextPage: 2, total: expect.any(Number) });
  expect((await admin.deleteUser(id)).error).toBeNull();
  expect((await admin.getUserById(id)).error?.code).toBe('user_not_found');
  expect((await client.auth.getUser()).error?.code).toBe('user_not_found');
});

test('what is not offered is refused, not forgotten', async () => {
  const { id } = (await service().listUsers()).data.users[0]!;
  const { error } = await service().updateUserById(id, { ban_duration: '24h' });
  expect(error?.code).toBe('validation_failed');
});

test('members and strangers manage no users', async () => {
  const owner = await (await backend.clientFor('owner')).auth.getSession();
  for (const key of [backend.regions.AU.keys.anonKey, owner.data.session!.access_token]) {
    expect((await adminWith(key).listUsers()).error?.code).toBe('not_admin');
  }
});
