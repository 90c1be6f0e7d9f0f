import { createHmac } from 'node:crypto';
import type { Session } from '@supabase/supabase-js';
import { inTransaction } from '../db.ts';
import { signToken } from '../keys.ts';
import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import { isSame } from './secrets.ts';
import { authSetting } from './settings.ts';
import { findUser, toUser, type Db } from './users.ts';

interface SessionRow {
  id: string;
  user_id: string;
  method: string;
  refreshes: number;
  recent_refreshes: Date[];
  created_at: Date;
}

/**
 * How long a used refresh token still works. The token that was used last has no such limit, as the app may never have
 * received the next one.
 */
const REUSE_INTERVAL_MS = 10_000;

export async function startSession(
  setup: RegionSetup,
  userId: string,
  method = 'password',
): Promise<Session> {
  const { rows } = await setup.db.query<SessionRow>(
    `with signed_in as (update auth.users set last_sign_in_at = now() where id = $1 returning id)
     insert into auth.sessions (user_id, method) select id, $2 from signed_in returning *`,
    [userId, method],
  );
  return sessionAnswer(setup, rows[0]);
}

/**
 * Trades a refresh token for the next one. The tokens that were used last still work, as the app may not have received
 * the next one. An older token was copied by someone, and ends the session.
 */
export async function refreshSession(setup: RegionSetup, token: string): Promise<Session> {
  const [id = '', count = ''] = token.split('.');
  if (!isSame(token, refreshToken(setup, id, Number(count)))) throw tokenNotFound();

  const outcome = await inTransaction(setup.db, async (tx) => {
    const { rows } = await tx.query<SessionRow>('select * from auth.sessions where id = $1 for update', [id]);
    const session = rows[0];
    if (!session) return 'missing';
    const recent = session.recent_refreshes.filter((at) => at.getTime() > Date.now() - REUSE_INTERVAL_MS);
    const usesSince = session.refreshes - Number(count);
    if (usesSince === 0) {
      const refreshed = await tx.query<SessionRow>(
        `update auth.sessions set refreshes = refreshes + 1, recent_refreshes = $2
         where id = $1 returning *`,
        [id, [...recent, new Date()]],
      );
      return refreshed.rows[0];
    }
    if (usesSince === 1 || usesSince <= recent.length) return session;
    await tx.query('delete from auth.sessions where id = $1', [id]);
    return 'reused';
  });

  if (outcome === 'missing') throw tokenNotFound();
  if (outcome === 'reused') {
    throw new AuthError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used');
  }
  return sessionAnswer(setup, outcome);
}

type SignOutScope = 'global' | 'local' | 'others';

export async function endSessions(
  db: Db,
  userId: string,
  scope: SignOutScope,
  sessionId?: string,
): Promise<void> {
  await db.query(
    `delete from auth.sessions where user_id = $1
       and case $2 when 'local' then id = $3 when 'others' then id is distinct from $3 else true end`,
    [userId, scope, sessionId],
  );
}

async function sessionAnswer(setup: RegionSetup, session: SessionRow | undefined): Promise<Session> {
  const row = session && (await findUser(setup.db, 'id', session.user_id));
  if (!row) throw new AuthError(403, 'user_not_found', 'User not found');
  const seconds = authSetting(setup, 'AUTH_ACCESS_TOKEN_SECONDS');
  const claims = {
    sub: row.id,
    aud: row.aud,
    role: 'authenticated',
    email: row.email,
    session_id: session.id,
    app_metadata: row.raw_app_meta_data,
    user_metadata: row.raw_user_meta_data,
    aal: 'aal1',
    amr: [{ method: session.method, timestamp: Math.floor(session.created_at.getTime() / 1000) }],
  } as const;
  return {
    access_token: await signToken(setup.keys.secret, claims, seconds),
    token_type: 'bearer',
    expires_in: seconds,
    expires_at: Math.floor(Date.now() / 1000) + seconds,
    refresh_token: refreshToken(setup, session.id, session.refreshes),
    user: toUser(row),
  };
}

function refreshToken({ keys }: RegionSetup, sessionId: string, refreshes: number): string {
  const content = `${sessionId}.${refreshes}`;
  return `${content}.${createHmac('sha256', keys.secret).update(`refresh:${content}`).digest('base64url')}`;
}

const tokenNotFound = () =>
  new AuthError(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found');
