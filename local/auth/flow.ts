import { randomBytes } from 'node:crypto';
import type { Session } from '@supabase/supabase-js';
import { z } from 'zod';
import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import { isSame, sha256 } from './secrets.ts';
import { startSession } from './sessions.ts';

/**
 * Protects a link that strangers may read. When the app asks for the link, it sends the hash of a secret. The link
 * brings only a code, which is worthless without that secret.
 */
export interface Flow {
  challenge: string;
  method: 's256' | 'plain';
}

export interface SignIn {
  userId: string;
  method: string;
  /** The provider's own token, after a sign-in with an account there. */
  providerRefreshToken?: string;
}

const CODE_SECONDS = 300;

export const flowFields = {
  code_challenge: z
    .string()
    .regex(/^[\w.~-]{43,128}$/, 'Invalid code challenge')
    .nullish(),
  // Phones without WebCrypto send the secret itself.
  code_challenge_method: z
    .string()
    .toLowerCase()
    .pipe(z.enum(['s256', 'plain']))
    .nullish(),
};

export function flowOf(fields: {
  code_challenge?: string | null;
  code_challenge_method?: Flow['method'] | null;
}): Flow | undefined {
  const { code_challenge: challenge, code_challenge_method: method } = fields;
  if (!challenge && !method) return undefined;
  if (challenge && method) return { challenge, method };
  const message = 'PKCE flow requires code_challenge_method and code_challenge';
  throw new AuthError(400, 'validation_failed', message);
}

export async function issueCode(
  { db }: RegionSetup,
  { userId, method, providerRefreshToken }: SignIn,
  flow: Flow,
): Promise<string> {
  const code = randomBytes(24).toString('base64url');
  await db.query(
    `insert into auth.flow_codes
       (code_hash, user_id, method, code_challenge, code_challenge_method, provider_refresh_token)
     values ($1, $2, $3, $4, $5, $6)`,
    [sha256(code), userId, method, flow.challenge, flow.method, providerRefreshToken],
  );
  return code;
}

export async function exchangeCode(setup: RegionSetup, code: string, verifier: string): Promise<Session> {
  const { rows } = await setup.db.query<{
    user_id: string;
    method: string;
    code_challenge: string;
    code_challenge_method: Flow['method'];
    provider_refresh_token: string | null;
    expired: boolean;
  }>(
    `delete from auth.flow_codes where code_hash = $1
     returning *, created_at < now() - make_interval(secs => $2) as expired`,
    [sha256(code), CODE_SECONDS],
  );
  const flow = rows[0];
  if (!flow) {
    throw new AuthError(404, 'flow_state_not_found', 'invalid flow state, no valid flow state found');
  }
  if (flow.expired) {
    throw new AuthError(403, 'flow_state_expired', 'invalid flow state, flow state has expired');
  }
  const answer = flow.code_challenge_method === 's256' ? sha256(verifier) : verifier;
  if (!isSame(answer, flow.code_challenge)) {
    const message = 'code challenge does not match previously saved code verifier';
    throw new AuthError(400, 'bad_code_verifier', message);
  }
  const session = await startSession(setup, flow.user_id, flow.method);
  return { ...session, provider_refresh_token: flow.provider_refresh_token ?? undefined };
}
