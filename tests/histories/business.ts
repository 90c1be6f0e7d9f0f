import { randomUUID } from 'node:crypto';
import type { Session } from '@supabase/supabase-js';
import type { Pool } from 'pg';
import { signToken } from '../../local/keys.ts';
import type { RegionSetup } from '../../local/region.ts';

export const DAY = '2030-01-01';
export const NEXT_WEEK = '2030-01-08';

/** A row after a change by `member`. Null stands for somebody on another device. */
export interface Version {
  number: number;
  member: string | null;
  row: Record<string, unknown>;
}

export const keepVersions = (db: Pool) =>
  db.query(`
    create table versions (number serial, business uuid, member uuid, row json);
    create index on versions (business);
    create function keep_version() returns trigger language plpgsql security definer as $$
    begin
      insert into public.versions (business, member, row) values (new.user_id, auth.uid(), row_to_json(new));
      return null;
    end $$;
    create trigger keep_version after insert or update on jobs for each row execute function keep_version();
    create trigger keep_version after insert or update on clients for each row execute function keep_version();
    -- The day of the phones. By the real clock, each visit would have been taken from its worker long before its day,
    -- and its "done" would be refused.
    alter table former_jobs alter created_at set default '${DAY}';
  `);

export async function versionsOf(db: Pool, business: string): Promise<Version[]> {
  const { rows } = await db.query<Version>(
    'select number, member, row from versions where business = $1 order by number',
    [business],
  );
  return rows;
}

/** An owner, somebody in the office, a crew member, and their client Ada. */
export async function openTeam({ db, keys }: RegionSetup) {
  const [owner, office, crew, client] = [randomUUID(), randomUUID(), randomUUID(), randomUUID()];
  await db.query(
    `with users as (insert into auth.users (id) values ('${owner}'), ('${office}'), ('${crew}')),
       people as (insert into profiles (id, tzid) values ('${owner}', 'Australia/Brisbane'), ('${office}', null), ('${crew}', null)),
       team as (insert into business_members (business_id, user_id, role, display_name)
         values ('${owner}', '${owner}', 'admin', 'Olive'), ('${owner}', '${office}', 'office', 'Omar'),
           ('${owner}', '${crew}', 'operator', 'Cora'))
     insert into clients (id, user_id, name) values ('${client}', '${owner}', 'Ada')`,
  );
  const sessionOf = async (id: string): Promise<Session> => ({
    access_token: await signToken(keys.secret, { role: 'authenticated', sub: id }, 3600),
    refresh_token: 'none',
    token_type: 'bearer',
    expires_in: 3600,
    expires_at: Math.floor(Date.now() / 1000) + 3600,
    user: { id, aud: 'authenticated', app_metadata: {}, user_metadata: {}, created_at: '' },
  });
  const sessions = [await sessionOf(owner), await sessionOf(office), await sessionOf(crew)] as const;
  return { id: owner, crew, client, sessions };
}

/** A team whose crew member has a single visit, and one that is repeated once in the next week. */
export async function openBusiness(region: RegionSetup) {
  const team = await openTeam(region);
  const [single, weekly] = [randomUUID(), randomUUID()];
  await region.db.query(
    `insert into jobs
         (id, user_id, client_id, service_type, price, scheduled_date, assigned_to, frequency, end_after_visits)
       values ('${single}', '${team.id}', '${team.client}', 'Mowing', 60, '${DAY}', '${team.crew}', null, null),
         ('${weekly}', '${team.id}', '${team.client}', 'Mowing', 60, '${DAY}', '${team.crew}', 'Weekly', 2)`,
  );
  return { ...team, single, weekly };
}
