import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction, callPlainly } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();
const kit = {
  name: 'Kit',
  email: null,
  password: ' kit-pass-1 ',
  team_label: 'North',
  is_crew_account: true,
  color: '#2563EB',
  account_role: 'operator',
};
const create = (fields: object = {}, who: PersonName | 'nobody' = 'owner') =>
  callPlainly(backend, who, 'create-operator', { ...kit, ...fields });
const count = async (table: string) => (await backend.regions.AU.db.query(`select from ${table}`)).rowCount;

test('a new member signs in with the address of the business, their name and the password', async () => {
  const { status, answer } = await create({ name: ' Zoë Kit ' });
  expect(status).toBe(200);
  const login = { businessEmail: people.owner.email, crewUsername: 'zoë kit', password: kit.password };
  const { email } = await callFunction(backend, 'nobody', 'crew-login', login);
  const app = await backend.clientFor();
  const session = await app.auth.signInWithPassword({ email, password: kit.password });
  expect(session.data.user?.id).toBe(answer.operator_id);
  expect((await app.from('business_members').select().throwOnError()).data).toMatchObject([
    {
      business_id: people.owner.id,
      display_name: 'Zoë Kit',
      role: 'operator',
      team_label: 'North',
      color: '#2563eb',
    },
  ]);
  expect((await app.from('profiles').select('full_name').eq('id', answer.operator_id)).data).toEqual([
    { full_name: 'Zoë Kit' },
  ]);
});

test('of two with one name, the second is refused, and leaves no sign-in', async () => {
  const before = await count('auth.users');
  // Two requests at once, and one more as after a lost answer
  const answers = [...(await Promise.all([create(), create({ name: 'kit' })])), await create()];
  const refused = answers.filter(({ status }) => status !== 200);
  const answer = { code: 'A crew member with this name already exists in your business.' };
  expect(refused).toMatchObject([1, 2].map(() => ({ status: 409, answer })));
  // With "Ë" as two characters, as some keyboards type it
  expect((await create({ name: 'ZOE\u0308 KIT' })).status).toBe(409);
  expect(await count('auth.users')).toBe(before! + 1);
});

test('without a membership there is no sign-in either', async () => {
  const before = await count('auth.users');
  backend.faults.next({ method: 'POST', path: '/rest/v1/business_members' }, { status: 503 });
  expect((await create({ name: 'Lost' })).status).toBe(500);
  expect(await count('auth.users')).toBe(before);
  expect((await create({ name: 'Lost' })).status).toBe(200);
});

test('who deleted their account can be added again, once, and keeps their hours', async () => {
  const { db } = backend.regions.AU;
  const { answer } = await create({ name: 'Ray' });
  const { email } = await callFunction(backend, 'nobody', 'crew-login', {
    businessEmail: people.owner.email,
    crewUsername: 'ray',
    password: kit.password,
  });
  const app = await backend.clientFor();
  await app.auth.signInWithPassword({ email, password: kit.password });
  await app.rpc('delete_user_account', { p_reason: 'trying', p_details: '' }).throwOnError();

  backend.faults.next({ method: 'POST', path: '/rest/v1/business_members' }, { status: 503 });
  expect((await create({ name: 'Ray' })).status).toBe(500);
  const again = { name: 'Ray', password: 'another-pass', account_role: 'office' };
  const answers = await Promise.all([create(again), create(again)]);
  expect(answers.map(({ status }) => status).toSorted((a, b) => a - b)).toEqual([200, 409]);
  expect(answers.find(({ status }) => status === 200)?.answer).toEqual(answer);
  const { rows } = await db.query(
    `select user_id, role, is_active from business_members where display_name = 'Ray'`,
  );
  expect(rows).toEqual([{ user_id: answer.operator_id, role: 'office', is_active: true }]);
  expect(
    await callFunction(backend, 'nobody', 'crew-login', {
      businessEmail: people.owner.email,
      crewUsername: 'ray',
      password: again.password,
    }),
  ).toMatchObject({ success: true });
});

test('a login that another request has just made stays, also if it cannot be looked up', async () => {
  const { answer } = await create({ name: 'Lea' });
  const found = { method: 'GET', path: `/auth/v1/admin/users/${answer.operator_id}` };
  // The other request makes the login after this one has looked for it.
  backend.faults.next(found, { status: 404, body: {} });
  backend.faults.next({ method: 'POST', path: '/auth/v1/admin/users' }, { status: 500, body: {} });
  backend.faults.next(found, { status: 503 });
  expect((await create({ name: 'Lea' })).status).toBe(500);
  const login = { businessEmail: people.owner.email, crewUsername: 'lea', password: kit.password };
  expect(await callFunction(backend, 'nobody', 'crew-login', login)).toMatchObject({ success: true });
});

test.each<[string, object, string]>([
  ['no name', { name: ' ' }, 'Name must be 1 to 80 characters'],
  ['a long name', { name: 'x'.repeat(81) }, 'Name must be 1 to 80 characters'],
  ['a pattern', { name: 'Kit%' }, 'Name contains unsupported characters'],
  ['a null character', { name: 'Kit\0' }, 'Name contains unsupported characters'],
  ['half a character', { name: 'Kit\ud83d' }, 'Name contains unsupported characters'],
  ['a name that is none', { name: { toString: 'Kit' } }, 'Invalid request'],
  ['no password', { password: ' '.repeat(8) }, 'Password is required'],
  ['a short password', { password: '😀'.repeat(7) }, 'Password must be at least 8 characters'],
  ['a long password', { password: 'x'.repeat(73) }, 'Password must be at most 72 bytes'],
  ['a long label', { team_label: 'x'.repeat(81) }, 'Team label must be at most 80 characters'],
  ['the role of owner', { account_role: 'admin' }, "Invalid account_role. Must be 'operator' or 'office'."],
  ['an e-mail address', { email: 'kit@test.example' }, 'Email invitations are unavailable.'],
  ['a colour that is none', { color: 'red;' }, 'Invalid request'],
])('%s is refused', async (_what, fields, text) => {
  const refused = { success: false, code: text, error: text };
  expect(await create({ name: 'Max', ...fields })).toEqual({ status: 400, answer: refused });
});

test.each<[PersonName | 'nobody', number, string]>([
  ['office', 403, 'Admin access required'],
  ['crew', 403, 'Admin access required'],
  ['switchedOff', 403, 'Admin access required'],
  ['nobody', 401, 'Not authenticated'],
])('%s adds nobody', async (who, status, text) => {
  expect(await create({ name: 'Max' }, who)).toMatchObject({ status, answer: { code: text } });
});

test('a password that the sign-in service finds too weak', async () => {
  backend.faults.next(
    { method: 'POST', path: '/auth/v1/admin/users' },
    { status: 422, body: { error_code: 'weak_password', msg: 'Known from a leak' } },
  );
  expect((await create({ name: 'Max' })).answer).toMatchObject({ code: 'weak_password' });
});

test('a login founds no business, and its holder does so with an address of their own', async () => {
  const { db } = backend.regions.AU;
  const { answer } = await create({ name: 'Ambitious' });
  await db.query(`update profiles set created_at = now() - interval '1 year' where id = $1`, [
    answer.operator_id,
  ]);
  const app = await backend.clientFor();
  await app.auth.signInWithPassword({ email: `${answer.operator_id}@team.invalid`, password: kit.password });
  const own = { p_business_name: 'Prizes', p_country: 'AU', p_tzid: 'Australia/Brisbane', p_platform: 'ios' };
  expect((await app.rpc('complete_quick_onboarding', own)).error?.message).toBe('Access denied');

  await db.query(`update auth.users set email = 'kit@own.example' where id = $1`, [answer.operator_id]);
  await app.rpc('complete_quick_onboarding', own).throwOnError();
  const { data } = await app
    .from('profiles')
    .select('business_name, email, created_at')
    .single()
    .throwOnError();
  expect(data).toMatchObject({ business_name: 'Prizes', email: 'kit@own.example' });
  // The business is new, although the login is a year old.
  expect(Date.parse(data.created_at)).toBeGreaterThan(Date.now() - 60_000);
});
