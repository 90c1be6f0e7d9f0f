import { randomUUID } from 'node:crypto';
import { hashOf } from '../../supabase/functions/_shared/siteSession.ts';
import type { Region } from '../../local/region.ts';
import type { Backend } from '../../local/backend.ts';

/** The headers of somebody who has signed in on our site at this address, without an account. */
export async function signInOnSite(
  { regions }: Backend,
  email: string,
  region: Region = 'AU',
  session: string = randomUUID(),
) {
  await regions[region].db.query(
    `insert into site_keys (email, kind, hash, expires_at) values ($1, 'session', $2, now() + interval '1 hour')`,
    [email, hashOf(session)],
  );
  return { 'x-site-session': session };
}

/** As if each business had mailed something to its clients at this address, which is in lower case. */
export const markAddressTold = ({ regions }: Backend, email: string, region: Region = 'AU') =>
  regions[region].db.query(
    `insert into told_addresses (user_id, email) select distinct user_id, $1 from clients_at($1)
     on conflict do nothing`,
    [email],
  );
