import type { User, UserIdentity } from '@supabase/supabase-js';
import type { Pool, PoolClient } from 'pg';
import { inTransaction } from '../db.ts';
import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import { hashPassword } from './passwords.ts';

export type Db = Pool | PoolClient;
export type Metadata = Record<string, unknown>;

export interface UserRow {
  id: string;
  aud: string;
  role: string;
  email: string;
  encrypted_password: string | null;
  email_change: string | null;
  email_confirmed_at: Date | null;
  last_sign_in_at: Date | null;
  raw_app_meta_data: Metadata;
  raw_user_meta_data: Metadata;
  created_at: Date;
  updated_at: Date;
  identities: UserIdentity[];
}

const SELECT_USER = `select u.*, array(
    select json_build_object('identity_id', i.id, 'id', i.provider_id, 'user_id', i.user_id,
      'identity_data', i.identity_data, 'provider', i.provider, 'last_sign_in_at', i.last_sign_in_at,
      'created_at', i.created_at, 'updated_at', i.updated_at)
    from auth.identities i where i.user_id = u.id order by i.created_at) as identities
  from auth.users u`;

export async function findUser(db: Db, by: 'id' | 'email', value: string): Promise<UserRow | undefined> {
  const { rows } = await db.query<UserRow>(`${SELECT_USER} where u.${by} = $1`, [value]);
  return rows[0];
}

export async function listUsers(db: Db, limit: number, offset: number): Promise<UserRow[]> {
  const { rows } = await db.query<UserRow>(
    `${SELECT_USER} order by u.created_at desc, u.id limit $1 offset $2`,
    [limit, offset],
  );
  return rows;
}

export function toUser(row: UserRow): User {
  const confirmedAt = row.email_confirmed_at?.toISOString();
  return {
    id: row.id,
    aud: row.aud,
    role: row.role,
    email: row.email,
    email_confirmed_at: confirmedAt,
    confirmed_at: confirmedAt,
    new_email: row.email_change ?? undefined,
    last_sign_in_at: row.last_sign_in_at?.toISOString(),
    app_metadata: row.raw_app_meta_data,
    user_metadata: row.raw_user_meta_data,
    identities: row.identities,
    created_at: row.created_at.toISOString(),
    updated_at: row.updated_at.toISOString(),
    is_anonymous: false,
  };
}

interface NewUser {
  id?: string;
  email: string;
  passwordHash?: string;
  confirmed: boolean;
  metadata?: Metadata;
  appMetadata?: Metadata;
  /** How the user signs in: "email", "google" or "apple". */
  provider?: string;
}

/** Undefined if the address or the id is taken. */
export async function insertUser(tx: PoolClient, user: NewUser): Promise<UserRow | undefined> {
  const { rows } = await tx.query<{ id: string }>(
    `insert into auth.users
       (id, email, encrypted_password, email_confirmed_at, raw_user_meta_data, raw_app_meta_data)
     values (coalesce($1, gen_random_uuid()), $2, $3, case when $4 then now() end, $5, $6)
     on conflict do nothing returning id`,
    [
      user.id,
      user.email.toLowerCase(),
      user.passwordHash,
      user.confirmed,
      user.metadata ?? {},
      user.appMetadata ?? {},
    ],
  );
  const id = rows[0]?.id;
  if (!id) return undefined;
  const { provider = 'email' } = user;
  await addIdentity(tx, id, provider, provider === 'email' ? id : user.email);
  return findUser(tx, 'id', id);
}

export async function addIdentity(
  tx: PoolClient,
  userId: string,
  provider: string,
  providerId: string,
): Promise<void> {
  await tx.query(
    `insert into auth.identities (user_id, provider, provider_id, identity_data)
     select id, $2, $3, jsonb_build_object('sub', $3::text, 'email', email) from auth.users where id = $1
     on conflict (provider, provider_id) do update set last_sign_in_at = now()`,
    [userId, provider, providerId],
  );
  await tx.query(
    `update auth.users set raw_app_meta_data = raw_app_meta_data || (
       select jsonb_build_object('provider', (array_agg(provider order by created_at))[1],
         'providers', jsonb_agg(provider order by created_at))
       from auth.identities where user_id = $1)
     where id = $1`,
    [userId],
  );
}

interface UserChanges {
  email?: string;
  passwordHash?: string;
  confirmed?: boolean;
  metadata?: Metadata | null;
  appMetadata?: Metadata | null;
}

/** A new password ends all sessions except `keptSession`. */
export async function changeUser(
  tx: PoolClient,
  id: string,
  changes: UserChanges,
  keptSession?: string,
): Promise<UserRow | undefined> {
  const { email, passwordHash, confirmed = false, metadata, appMetadata } = changes;
  await tx.query(
    `update auth.users set
       email = coalesce($2, email),
       email_change = case when $2 is null then email_change end,
       encrypted_password = coalesce($3, encrypted_password),
       email_confirmed_at = coalesce(email_confirmed_at, case when $4 then now() end),
       raw_user_meta_data = ${merged('raw_user_meta_data', '$5')},
       raw_app_meta_data = ${merged('raw_app_meta_data', '$6')},
       updated_at = now()
     where id = $1`,
    [id, email, passwordHash, confirmed, metadata, appMetadata],
  );
  if (email) {
    await tx.query(
      `update auth.identities set identity_data = identity_data || jsonb_build_object('email', $2::text)
       where user_id = $1 and provider = 'email'`,
      [id, email],
    );
  }
  if (passwordHash) {
    await tx.query('delete from auth.sessions where user_id = $1 and id is distinct from $2', [
      id,
      keptSession,
    ]);
  }
  // Ends the links that were mailed before, as they could undo the change. The hosted service also ends them at each
  // confirmation.
  if (email || passwordHash || confirmed)
    await tx.query('delete from auth.one_time_tokens where user_id = $1', [id]);
  return findUser(tx, 'id', id);
}

/** Given keys replace those that are there; null removes a key. */
const merged = (column: string, given: string) =>
  `(select coalesce(jsonb_object_agg(key, value), '{}')
    from jsonb_each(${column} || coalesce(${given}::jsonb, '{}')) where value <> 'null')`;

interface UserToCreate {
  id?: string;
  email: string;
  password?: string;
  metadata?: Metadata;
  appMetadata?: Metadata;
  confirmed?: boolean;
}

/** Makes a user as an administrator does, without a confirmation mail. */
export async function createUser(
  setup: RegionSetup,
  { password, confirmed = true, ...user }: UserToCreate,
): Promise<UserRow> {
  if (await findUser(setup.db, 'email', user.email.toLowerCase())) throw emailExistsError();
  const passwordHash = password === undefined ? undefined : await hashPassword(setup, password);
  const created = await inTransaction(setup.db, (tx) => insertUser(tx, { ...user, passwordHash, confirmed }));
  // The hosted service, too, only looks for the address beforehand. So this is also what the later of two equal requests
  // gets.
  if (!created) throw new AuthError(500, 'unexpected_failure', 'Database error creating new user');
  return created;
}

export const emailExistsError = () =>
  new AuthError(422, 'email_exists', 'A user with this email address has already been registered');
