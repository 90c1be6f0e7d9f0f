import type { Context } from 'hono';
import { callerOf, TokenError, type Claims } from '../keys.ts';
import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import { findUser, type UserRow } from './users.ts';

async function claimsOf(setup: RegionSetup, c: Context): Promise<Claims> {
  try {
    return await callerOf(c.req.raw, setup.keys.secret);
  } catch (error) {
    if (!(error instanceof TokenError)) throw error;
    const reason = error.reason === 'expired' ? 'token is expired' : 'signature is invalid';
    throw new AuthError(403, 'bad_jwt', `invalid JWT: unable to parse or verify signature, ${reason}`);
  }
}

/** The signed-in user. A token outlives its session, so the session is looked up. */
export async function requireUser(
  setup: RegionSetup,
  c: Context,
): Promise<{ user: UserRow; sessionId?: string }> {
  const { sub, session_id: sessionId } = await claimsOf(setup, c);
  if (!sub) throw new AuthError(403, 'bad_jwt', 'invalid claim: missing sub claim');
  const user = await findUser(setup.db, 'id', sub);
  if (!user) throw new AuthError(403, 'user_not_found', 'User from sub claim in JWT does not exist');
  if (sessionId) {
    const found = await setup.db.query('select from auth.sessions where id = $1', [sessionId]);
    if (!found.rowCount) {
      const message = 'Session from session_id claim in JWT does not exist';
      throw new AuthError(403, 'session_not_found', message);
    }
  }
  return { user, sessionId };
}

export async function requireService(setup: RegionSetup, c: Context): Promise<void> {
  const { role } = await claimsOf(setup, c);
  if (role !== 'service_role') throw new AuthError(403, 'not_admin', 'User not allowed');
}
