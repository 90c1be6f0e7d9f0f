import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { hashPassword } from '../../../local/auth/passwords.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction } from '../../../tests/support/functions.ts';
import { people } from '../../../tests/support/people.ts';
import { whoCan } from '../../../tests/support/rights.ts';

const backend = freshBackend();
const password = ' mow the lawn ';

beforeAll(async () => {
  const setup = backend.regions.AU;
  await setup.db.query('update auth.users set encrypted_password = $1', [
    await hashPassword(setup, password),
  ]);
});

const logIn = (login: object) => callFunction(backend, 'nobody', 'crew-login', login);
const logInFrom = (address: string, login: object) =>
  fetch(`${backend.regions.AU.url}/functions/v1/crew-login`, {
    method: 'POST',
    headers: { 'cf-connecting-ip': address },
    body: JSON.stringify(login),
  });
const cora = { businessEmail: people.owner.email, crewUsername: 'Cora Hedge', password };

test.each([
  ['the right password', {}, { success: true, email: people.crew.email }],
  [
    'blanks and capitals',
    { businessEmail: ` ${people.owner.email.toUpperCase()} `, crewUsername: ' cora HEDGE ' },
    { email: people.crew.email },
  ],
  ['office staff', { crewUsername: 'Omar Desk' }, { email: people.office.email }],
  ['a wrong password', { password: password.trim() }, { code: 'wrong_password' }],
  ['an unknown name', { crewUsername: 'Chris' }, { code: 'worker_not_found' }],
  ['a part of a name', { crewUsername: 'Cora' }, { code: 'worker_not_found' }],
  ['the owner, who has an e-mail sign-in', { crewUsername: 'Olive Field' }, { code: 'worker_not_found' }],
  ['a pattern for a name', { crewUsername: '%' }, { code: 'invalid_name' }],
  ['control characters in a name', { crewUsername: 'Cora\0Hedge' }, { code: 'invalid_name' }],
  ['control characters in an address', { businessEmail: 'a\0@b.example' }, { code: 'business_not_found' }],
  [
    "a member's address for the business's",
    { businessEmail: people.office.email },
    { code: 'business_not_found' },
  ],
  ['another business', { businessEmail: people.stranger.email }, { code: 'worker_not_found' }],
  ['a field of blanks', { crewUsername: ' ' }, { code: 'missing_fields' }],
  ['a member who was switched off', { crewUsername: 'Sol Quitter' }, { code: 'deactivated' }],
  [
    'a wrong password for one who was switched off',
    { crewUsername: 'Sol Quitter', password: 'guess' },
    { code: 'wrong_password' },
  ],
])('%s', async (_case, change, expected) => {
  const answer = await logIn({ ...cora, ...change });
  expect(answer).toMatchObject(expected);
  if (!('email' in expected))
    expect(answer).toEqual({ success: false, error: expect.any(String), ...expected });
});

test('a name may be typed without its accents, or with other signs, unless somebody is called just that', async () => {
  const rename = (id: string, name: string) =>
    backend.regions.AU.db.query('update business_members set display_name = $1 where user_id = $2', [
      name,
      id,
    ]);
  onTestFinished(async () => {
    await rename(people.crew.id, cora.crewUsername);
    await rename(people.office.id, 'Omar Desk');
  });
  const asked = async (crewUsername: string) => (await logIn({ ...cora, crewUsername })).email;
  await rename(people.crew.id, 'Jesús Peña');
  expect(await asked('jesus pena')).toBe(people.crew.email);
  await rename(people.office.id, 'Jesus Pena');
  expect(await asked('jesus pena')).toBe(people.office.email);
  expect(await asked('Jesús Peña')).toBe(people.crew.email);
  await rename(people.crew.id, cora.crewUsername);
  expect(await asked('Jesús Peña')).toBe(people.office.email);
  await rename(people.crew.id, "Kai O'Brien");
  expect(await asked('Kai O’Brien')).toBe(people.crew.email);
});

test('where Apple hides the address of the owner, that of the business counts', async () => {
  const { db } = backend.regions.AU;
  const businessEmail = 'Hello@field.example';
  await db.query('update profiles set email = $1 where id = $2', [businessEmail, people.owner.id]);
  expect(await logIn({ ...cora, businessEmail })).toMatchObject({ code: 'business_not_found' });
  const renameOwner = async (email: string) => {
    await db.query('update auth.users set email = $1 where id = $2', [email, people.owner.id]);
  };
  onTestFinished(() => renameOwner(people.owner.email));
  await renameOwner('x1@privaterelay.appleid.com');
  for (const known of [businessEmail, 'x1@privaterelay.appleid.com'])
    expect(await logIn({ ...cora, businessEmail: known })).toMatchObject({ email: people.crew.email });

  // Another business that gives the same address can't lock the crew out.
  const other =
    'update auth.users set email = $1, created_at = now() - make_interval(years => 9) where id = $2';
  await db.query(other, ['x2@privaterelay.appleid.com', people.stranger.id]);
  onTestFinished(async () => {
    await db.query(other, [people.stranger.email, people.stranger.id]);
  });
  await db.query('update profiles set email = $1 where id = $2', [businessEmail, people.stranger.id]);
  expect(await logIn({ ...cora, businessEmail })).toMatchObject({ email: people.crew.email });
});

test('who fails too often waits for a quarter of an hour, and keeps nobody else out', async () => {
  const { db } = backend.regions.AU;
  const [theirs, elsewhere] = ['203.0.113.9', '198.51.100.7'];
  const tryFrom = async (address: string, login: object) => (await logInFrom(address, login)).json();
  const wrong = { ...cora, crewUsername: 'cora hedge', password: 'guess' };
  await db.query('delete from rate_hits');
  for (let i = 0; i < 9; i++) expect(await tryFrom(theirs, wrong)).toMatchObject({ code: 'wrong_password' });
  expect(await tryFrom(theirs, cora)).toMatchObject({ success: true });
  expect(await tryFrom(theirs, wrong)).toMatchObject({ code: 'wrong_password' });

  const refused = { code: 'crew_limit_reached' };
  expect(await tryFrom(theirs, cora)).toMatchObject(refused);
  expect(await tryFrom(elsewhere, cora)).toMatchObject({ success: true });
  expect(await tryFrom(theirs, { ...cora, crewUsername: 'Omar Desk' })).toMatchObject({ success: true });

  // As if hundreds of addresses had tried this name
  await db.query(`update rate_hits set times = 30 where kind = 'crew_login_name'`);
  expect(await tryFrom(elsewhere, cora)).toMatchObject(refused);
  await db.query(`update rate_hits set created_at = now() - interval '15 minutes'`);
  expect(await tryFrom(theirs, cora)).toMatchObject({ success: true });
});

test('the sign-in service counts a try for the phone that made it', async () => {
  const requests = vi.spyOn(globalThis, 'fetch');
  onTestFinished(() => requests.mockRestore());
  await logInFrom('203.0.113.9', cora);
  const [, signIn] = requests.mock.calls.find(
    ([url]) => typeof url === 'string' && url.includes('/auth/v1/token'),
  )!;
  expect(new Headers(signIn!.headers).get('sb-forwarded-for')).toBe('203.0.113.9');
});

test('a sign-in service that is down is no wrong password', async () => {
  backend.faults.next({ path: '/auth/v1/token' }, { status: 503 });
  expect(await logIn(cora)).toMatchObject({ code: 'auth_unavailable' });
});

test('no member learns who has an account', async () => {
  expect(await whoCan(backend.regions.AU.db, `select businesses_of_login('${people.owner.email}')`)).toBe('');
});
