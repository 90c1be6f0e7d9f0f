import { expect, test } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { people } from '../../tests/support/people.ts';
import { setCachedMemberPermissions, setCachedRole } from './identity';
import { hasFieldCrew, loadTeamDirectory, loadTeamWithRates } from './teamDirectory';

const backend = freshBackend();
const phone = freshPhone(backend);

const directory = { path: '/rest/v1/rpc/get_team_directory' };
const refusal = (code: string) => ({ status: 404, body: { code, message: 'Refused' } });
const ids = async (activeOnly?: boolean) =>
  (await loadTeamDirectory(people.owner.id, { activeOnly })).map(({ user_id }) => user_id).toSorted();

test('a backend without the directory gives the same members', async () => {
  const all = await ids();
  expect(all).toHaveLength(4);
  backend.faults.next(directory, refusal('PGRST202'));
  expect(await ids()).toEqual(all);
  backend.faults.next(directory, refusal('PGRST202'));
  expect(await ids(true)).toEqual(all.filter((id) => id !== people.switchedOff.id));
});

test('any other failure is the caller’s to tell', async () => {
  backend.faults.next(directory, refusal('42501'));
  await expect(ids()).rejects.toMatchObject({ code: '42501' });
});

test('who may not see pay gets the members without it', async () => {
  const { rowCount } = await backend.regions.AU.db.query(
    'update business_members set hourly_rate = 30 where user_id = $1',
    [people.crew.id],
  );
  expect(rowCount).toBe(1);
  const rateOfCrew = async () =>
    (await loadTeamWithRates(people.owner.id)).find(({ user_id }) => user_id === people.crew.id)?.hourly_rate;
  setCachedRole('admin');
  expect(await rateOfCrew()).toBe(30);
  await phone.signIn('office');
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: true });
  expect(await rateOfCrew()).toBeNull();
});

test.each([
  ['owner and office alone', [{ role: 'admin' }, { role: 'office' }], false],
  ['a crew member who was switched off', [{ role: 'operator', is_active: false }], false],
  ['a crew member without the flag', [{ role: 'operator' }], true],
] as const)('field crew: %s', (_case, team, expected) => {
  expect(hasFieldCrew(team)).toBe(expected);
});
