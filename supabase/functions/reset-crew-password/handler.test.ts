/*
 * Resets crew passwords against a test backend and judges the result by its effects: whether
 * `crew-login` takes the new password, and which profiles keep a push token. `reset` finds the
 * membership id in `memberships`, filled once before the tests, and `logIn` tries the same
 * password afterwards. The last test gives the crew member a business of their own, which makes
 * resets fail, so tests that need one to succeed belong before it.
 */
import { beforeAll, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { callFunction, callPlainly } from '../../../tests/support/functions.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();
const newPassword = 'trim-the-hedge';
/**
 * Membership ids by user id: the function wants the former, while `people` holds the latter.
 */
let memberships: Record<string, string>;

beforeAll(async () => {
  const { rows } = await backend.regions.AU.db.query(
    'select json_object_agg(user_id, id) as memberships from business_members',
  );
  memberships = rows[0].memberships;
});

const reset = (member: PersonName, who: PersonName | 'nobody' = 'owner', fields: object = {}) =>
  callPlainly(backend, who, 'reset-crew-password', {
    crewMemberId: memberships[people[member].id],
    newPassword,
    ...fields,
  });
const logIn = (crewUsername: string) =>
  callFunction(backend, 'nobody', 'crew-login', {
    businessEmail: people.owner.email,
    crewUsername,
    password: newPassword,
  });

test('a member signs in with the password that the owner has set, and their lost phone hears no more', async () => {
  await backend.regions.AU.db.query(`update profiles set push_token = 'ExponentPushToken[' || id || ']'`);
  const lostPhone = await backend.clientFor('crew');
  expect(await reset('crew')).toEqual({ status: 200, answer: { success: true } });
  expect(await logIn('Cora Hedge')).toMatchObject({ email: people.crew.email });
  // The lost phone is restarted while its access token is still valid.
  const push_token = 'ExponentPushToken[lost]';
  await lostPhone.from('profiles').update({ push_token }).eq('id', people.crew.id).throwOnError();
  // Everybody got a token at the start, so the one profile without a row in `push_tokens` shows
  // that the reset took it away, and that the old session's update, though it raised no error,
  // brought none back.
  const { rows } = await backend.regions.AU.db.query(
    'select p.id from profiles p left join push_tokens on user_id = p.id where token is null',
  );
  expect(rows).toEqual([{ id: people.crew.id }]);
});

test('who deleted their account gets a new one', async () => {
  await (
    await backend.clientFor('office')
  )
    .rpc('delete_user_account', { p_reason: 'trying', p_details: '' })
    .throwOnError();
  const owner = await backend.clientFor('owner');
  await owner
    .from('business_members')
    .update({ is_active: true })
    .eq('user_id', people.office.id)
    .throwOnError();
  // The membership is active again but the login is gone, so the reset has to go through
  // `addLogin`.
  expect(await logIn('Omar Desk')).toMatchObject({ code: 'auth_user_not_found' });
  expect((await reset('office')).status).toBe(200);
  expect(await logIn('Omar Desk')).toMatchObject({ success: true });
});

// The owner's membership is refused because its `user_id` equals the business id, the stranger's
// because it belongs to another business. 'short' has 5 of the 8 characters, and 'crew' is no
// GUID.
test.each<[PersonName, PersonName | 'nobody', object, number, string]>([
  ['owner', 'owner', {}, 400, 'Access denied'],
  ['stranger', 'owner', {}, 400, 'Access denied'],
  ['crew', 'stranger', {}, 400, 'Access denied'],
  ['crew', 'crew', {}, 403, 'Admin access required'],
  ['crew', 'nobody', {}, 401, 'Not authenticated'],
  ['crew', 'owner', { newPassword: 'short' }, 400, 'Password must be at least 8 characters'],
  ['crew', 'owner', { crewMemberId: 'crew' }, 400, 'Invalid request'],
])('the password of %s, set by %s with %o, is refused', async (member, who, fields, status, error) => {
  expect(await reset(member, who, fields)).toMatchObject({ status, answer: { error } });
});

test('an owner gets into no other business by the password of a member who has one', async () => {
  const app = await backend.clientFor('crew');
  const own = {
    p_business_name: 'Cora Hedges',
    p_country: 'AU',
    p_tzid: 'Australia/Brisbane',
    p_platform: 'ios',
  };
  // From here on the member has a business elsewhere, so `memberOf` refuses them.
  await app.rpc('complete_quick_onboarding', own).throwOnError();
  expect(await reset('crew')).toMatchObject({ status: 400, answer: { error: 'Access denied' } });
});
