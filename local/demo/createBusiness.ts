import type { PoolClient } from 'pg';
import { createUser, findUser } from '../auth/users.ts';
import type { RegionSetup } from '../region.ts';
import { insertRows, type NewRow } from '../rows.ts';

type Profile = NewRow<'profiles'>;
type Membership = NewRow<'business_members'>;

export interface Person
  extends Pick<Profile, 'phone' | 'language'>, Omit<Membership, 'id' | 'business_id' | 'user_id'> {
  email: string;
  full_name: string;
}

/** Returns the people's ids. Those who have an account keep it, and stay signed in. */
export function createAccounts(
  setup: RegionSetup,
  people: { id?: string; email: string }[],
  password?: string,
): Promise<string[]> {
  return Promise.all(
    people.map(async ({ id, email }) => {
      const user = await findUser(setup.db, 'email', email);
      return (user ?? (await createUser(setup, { id, email, password }))).id;
    }),
  );
}

/** The first person is the owner. All must have accounts. */
export async function createBusiness(
  tx: PoolClient,
  business: Omit<Profile, 'id'>,
  people: (Person & { id: string })[],
): Promise<void> {
  const [owner] = people;
  for (const { id, email, full_name, phone, language, ...membership } of people) {
    const isOwner = id === owner!.id;
    await insertRows(tx, 'profiles', [
      { id, email, full_name, phone, language, ...(isOwner && { ...business, onboarding_complete: true }) },
    ]);
    await insertRows(tx, 'business_members', [
      { display_name: full_name, ...membership, business_id: owner!.id, user_id: id },
    ]);
  }
}
