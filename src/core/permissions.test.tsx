import { act, render } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import {
  beginOfficePermissionsRefresh,
  clearAllAuthCaches,
  setCachedBusinessId,
  setCachedMemberPermissions,
  setCachedRole,
  setCachedUserId,
} from './identity';
import {
  canSeeFinances,
  canSeePay,
  isMissingPermissionColumns,
  loadMemberPermissions,
  setMemberPermissions,
  useOfficePermissions,
} from './permissions';

const backend = freshBackend();
const { office, owner } = people;
const members = '/rest/v1/business_members';

const saveRights = (canSeePay: boolean | null, canSeeFinances: boolean | null) =>
  backend.regions.AU.db.query(
    'update business_members set can_see_pay = $1, can_see_finances = $2 where user_id = $3',
    [canSeePay, canSeeFinances, office.id],
  );

function cacheOffice() {
  setCachedUserId(office.id);
  setCachedBusinessId(owner.id);
  setCachedRole('office');
  beginOfficePermissionsRefresh();
}

const load = () => loadMemberPermissions(office.id, owner.id, 'office');

beforeEach(async () => {
  backend.faults.reset();
  clearAllAuthCaches();
  await signInApp(backend, 'office');
  cacheOffice();
});

test('a screen of the office follows its rights', async () => {
  await saveRights(null, false);
  const Rights = () => JSON.stringify(useOfficePermissions());
  const { container } = render(<Rights />);
  expect(container.textContent).toBe('{"seePay":false,"seeFinances":false}');
  await act(load);
  expect(container.textContent).toBe('{"seePay":true,"seeFinances":false}');
});

test.each([
  ['an outage', { status: 503 }, false],
  ['a member who is not one any more', { status: 200, body: [] }, false],
  [
    'a database that is older than the rights',
    { status: 400, body: { code: '42703', message: 'column business_members.can_see_pay does not exist' } },
    true,
  ],
])('with %s, the office sees what is guarded: %s', async (_case, fault, expected) => {
  await saveRights(true, true);
  backend.faults.next({ path: members }, fault, { times: 2 });
  await load();
  expect([canSeePay(), canSeeFinances()]).toEqual([expected, expected]);
});

test('rights that arrive late never become those of who signed in since', async () => {
  await saveRights(true, true);
  const late = backend.faults.next({ path: members }, 'late-answer');
  const loading = load();
  await vi.waitFor(() => expect(backend.faults.requests({ path: members })).toHaveLength(1));
  clearAllAuthCaches();
  cacheOffice();
  setCachedUserId('another member of the office');
  late.release();
  await loading;
  expect([canSeePay(), canSeeFinances()]).toEqual([false, false]);
});

test.each([
  ['admin', false, true],
  ['operator', true, false],
  ['office', null, true],
  [null, false, true],
])('as %s with the right %s, pay and finances show: %s', (role, right, expected) => {
  setCachedRole(role);
  setCachedMemberPermissions({ canSeePay: right, canSeeFinances: right });
  expect([canSeePay(), canSeeFinances()]).toEqual([expected, expected]);
});

test('the owner alone changes the rights', async () => {
  const rights = { canSeePay: true, canSeeFinances: true };
  const { rows } = await backend.regions.AU.db.query<{ id: string }>(
    'select id from business_members where user_id = $1',
    [office.id],
  );
  expect(await setMemberPermissions(rows[0]!.id, rights)).toEqual({ ok: false, reason: 'not_allowed' });
  await signInApp(backend, 'owner');
  setCachedUserId(owner.id);
  expect(await setMemberPermissions(rows[0]!.id, rights)).toEqual({ ok: true });
  backend.faults.next({ path: members }, 'cut');
  expect(await setMemberPermissions(rows[0]!.id, rights)).toEqual({ ok: false, reason: 'failed' });
});

test.each([
  [{ code: 'PGRST204', message: '' }, true],
  [{ message: "Could not find the 'can_see_pay' column" }, true],
  [{ code: '42501', message: 'permission denied for can_see_pay' }, false],
  [null, false],
])('%j tells that the rights are unknown to the database: %s', (error, expected) => {
  expect(isMissingPermissionColumns(error)).toBe(expected);
});
