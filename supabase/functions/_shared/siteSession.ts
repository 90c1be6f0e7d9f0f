import { createHash, createHmac } from 'node:crypto';
import { type Env, Refusal, SITE_SESSION_HEADER } from './answer.ts';
import type { Server } from './clients.ts';

// Clients and accountants sign in on our site by a link that is mailed to their address. We store the secrets only as
// hashes.

const secretOf = (env: Env, purpose: string): string =>
  createHmac('sha256', env('SUPABASE_SECRET_KEYS')!).update(purpose).digest('base64url');

/**
 * The secret in a mailed link. It stays the same if the mail is sent again, as the mail service refuses a repeat with
 * other content.
 */
export const linkSecretOf = (env: Env, id: string): string => secretOf(env, `site link ${id}`);

/** The secret of the session that a link opens. It never changes, so a browser that lost the answer can ask again. */
export const sessionSecretOf = (env: Env, linkSecret: string): string =>
  secretOf(env, `site session ${linkSecret}`);

/** `private.site_email` makes the same hash. */
export const hashOf = (secret: string): string => createHash('sha256').update(secret).digest('hex');

export const sessionHashOf = (request: Request): string =>
  hashOf(request.headers.get(SITE_SESSION_HEADER) ?? '');

/** The address, in lower case, at which the caller has signed in. */
export async function signedInAddress(request: Request, server: Server): Promise<string> {
  const { data } = await server
    .from('site_keys')
    .select('email')
    .match({ kind: 'session', hash: sessionHashOf(request) })
    .gt('expires_at', new Date().toISOString())
    .maybeSingle()
    .throwOnError();
  // Not 401: the page reads only refusals with status 400.
  if (!data) throw new Refusal('not_signed_in');
  return data.email;
}

/** Refuses a caller whom the business hasn't invited to see its books, or whose invitation it has taken back. */
export async function requireBooksOf(request: Request, server: Server, businessId: string): Promise<void> {
  const p_email = await signedInAddress(request, server);
  const { data } = await server
    .rpc('invitations_at', { p_email })
    .select('id')
    .eq('user_id', businessId)
    .limit(1)
    .maybeSingle()
    .throwOnError();
  if (!data) throw new Refusal('access_denied');
}
