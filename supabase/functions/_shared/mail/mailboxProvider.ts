import { Buffer } from 'node:buffer';
import { createHash } from 'node:crypto';
import { z } from 'zod';
import type { Env } from '../answer.ts';
import { isEmailAddress } from '../emailAddress.ts';
import type { MailboxKind } from './mailboxWire.ts';

// How Google and Microsoft let an owner's mailbox send for us: by OAuth 2.0 with PKCE, and one call for each mail.

interface Provider {
  name: string;
  /** Each address is the value of a setting, followed by a path. */
  addresses: Record<'consent' | 'token' | 'send', [setting: string, path: string]>;
  revocation?: [setting: string, path: string];
  scope: string;
  consentQuery: Record<string, string>;
  /** The send call's body. */
  wrap: (mime: Buffer) => { type: string; body: string };
  /** Whether a successful answer comes from the provider, not from a gateway. */
  isTaken: (response: Response) => Promise<boolean>;
}

const PROVIDERS: Record<MailboxKind, Provider> = {
  gmail: {
    name: 'Google',
    addresses: {
      consent: ['GMAIL_LOGIN_URL', '/o/oauth2/v2/auth'],
      token: ['GMAIL_TOKEN_URL', '/token'],
      send: ['GMAIL_URL', '/gmail/v1/users/me/messages/send'],
    },
    revocation: ['GMAIL_TOKEN_URL', '/revoke'],
    scope: 'openid email https://www.googleapis.com/auth/gmail.send',
    // Without asking for consent, Google gives a refresh token only the first time.
    consentQuery: { access_type: 'offline', prompt: 'select_account consent' },
    wrap: (mime) => ({
      type: 'application/json',
      body: JSON.stringify({ raw: mime.toString('base64url') }),
    }),
    isTaken: async (response) => !!(await response.json().catch(() => null))?.id,
  },
  microsoft: {
    name: 'Microsoft',
    addresses: {
      consent: ['MICROSOFT_LOGIN_URL', '/common/oauth2/v2.0/authorize'],
      token: ['MICROSOFT_LOGIN_URL', '/common/oauth2/v2.0/token'],
      send: ['MICROSOFT_URL', '/v1.0/me/sendMail'],
    },
    scope: 'openid email profile offline_access https://graph.microsoft.com/Mail.Send',
    consentQuery: { prompt: 'select_account' },
    wrap: (mime) => ({ type: 'text/plain', body: mime.toString('base64') }),
    isTaken: async ({ status }) => status === 202,
  },
};

const ANSWER_MS = 5000;
const SEND_MS = 10_000;

const addressOf = (env: Env, [setting, path]: [string, string]) => env(setting) + path;
const idOf = (env: Env, kind: MailboxKind) => env(`${kind.toUpperCase()}_CLIENT_ID`);
const secretOf = (env: Env, kind: MailboxKind) => env(`${kind.toUpperCase()}_CLIENT_SECRET`);
/** Google reviews only apps that return to a domain of their own. */
const returnUrlOf = (env: Env, kind: MailboxKind) =>
  `${env('MAILBOX_RETURN_URL') || env('SUPABASE_URL')}/functions/v1/${kind}-sender/return`;

/** Whether a region has all settings for this kind of mailbox. */
export function isOffered(env: Env, kind: MailboxKind): boolean {
  const settings = Object.values(PROVIDERS[kind].addresses).map(([setting]) => env(setting));
  return [...settings, idOf(env, kind), secretOf(env, kind), env('MAILBOX_KEY')].every(Boolean);
}

/** The page on which the owner allows us to send. `verifier` proves later that it was us who asked. */
export function consentUrlOf(env: Env, kind: MailboxKind, state: string, verifier: string): string {
  const { addresses, scope, consentQuery } = PROVIDERS[kind];
  const query = new URLSearchParams({
    client_id: idOf(env, kind)!,
    redirect_uri: returnUrlOf(env, kind),
    response_type: 'code',
    scope,
    state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...consentQuery,
  });
  return `${addressOf(env, addresses.consent)}?${query}`;
}

/** The provider's refusal to give tokens, such as "invalid_grant". */
export class GrantRefused extends Error {}

const Tokens = z.object({
  access_token: z.string(),
  expires_in: z.number(),
  refresh_token: z.string().optional(),
  scope: z.string().default(''),
  id_token: z.string().optional(),
});

async function tokensFor(env: Env, kind: MailboxKind, grant: Record<string, string>) {
  const form = { client_id: idOf(env, kind)!, client_secret: secretOf(env, kind)!, ...grant };
  const response = await fetch(addressOf(env, PROVIDERS[kind].addresses.token), {
    method: 'POST',
    body: new URLSearchParams(form),
    signal: AbortSignal.timeout(ANSWER_MS),
  });
  const answer: unknown = await response.json();
  if (response.ok) return Tokens.parse(answer);
  throw new GrantRefused(z.object({ error: z.string() }).safeParse(answer).data?.error ?? 'unknown');
}

export interface MailboxKeys {
  refresh: string;
  access: string;
  /** When `access` ends, in milliseconds. */
  until: number;
}

type TokenAnswer = Awaited<ReturnType<typeof tokensFor>>;

const keysFrom = ({ access_token, expires_in }: TokenAnswer, refresh: string): MailboxKeys => ({
  refresh,
  access: access_token,
  until: Date.now() + (expires_in - 60) * 1000,
});

/** Exchanges the code for the mailbox's address and keys. `keys` is null if we may not send. */
export async function redeem(
  env: Env,
  kind: MailboxKind,
  { code, verifier }: { code: string; verifier: string },
): Promise<{ email: string; keys: MailboxKeys | null }> {
  const tokens = await tokensFor(env, kind, {
    grant_type: 'authorization_code',
    code,
    code_verifier: verifier,
    redirect_uri: returnUrlOf(env, kind),
  });
  // "gmail.send" or "Mail.Send". On Google's page the owner can untick it.
  const maySend = /mail\.send\b/i.test(tokens.scope) && tokens.refresh_token;
  return { email: emailIn(tokens.id_token), keys: maySend ? keysFrom(tokens, tokens.refresh_token!) : null };
}

const Address = z.string().refine(isEmailAddress).optional().catch(undefined);
const Identity = z.object({ email: Address, preferred_username: Address });

/** The token came from the provider itself, so its signature needs no check. */
function emailIn(idToken = ''): string {
  const claims = Identity.parse(JSON.parse(Buffer.from(idToken.split('.')[1] ?? '', 'base64url').toString()));
  const email = claims.email ?? claims.preferred_username;
  if (!email) throw new Error('The provider named no address');
  return email;
}

export async function refreshed(env: Env, kind: MailboxKind, { refresh }: MailboxKeys): Promise<MailboxKeys> {
  const tokens = await tokensFor(env, kind, { grant_type: 'refresh_token', refresh_token: refresh });
  return keysFrom(tokens, tokens.refresh_token ?? refresh);
}

/** The owner took our access away, changed the password, or must sign in again. */
export const isAccessLost = (error: unknown): boolean =>
  error instanceof GrantRefused &&
  ['invalid_grant', 'interaction_required', 'consent_required'].includes(error.message);

/** Does nothing for Microsoft, where only the owner can remove our access. */
export async function revoke(env: Env, kind: MailboxKind, { refresh }: MailboxKeys): Promise<void> {
  const { revocation } = PROVIDERS[kind];
  if (!revocation) return;
  const { status } = await fetch(addressOf(env, revocation), {
    method: 'POST',
    body: new URLSearchParams({ token: refresh }),
    signal: AbortSignal.timeout(ANSWER_MS),
  });
  // Any other refusal means that the access has ended already.
  if (status === 429 || status >= 500) throw new Error(`Revoking the access answered ${status}`);
}

/**
 * "refused": this mail was refused. "blocked": the mailbox refuses all mails. "unauthorized": the access token is no
 * longer valid. "unknown": the mail may have been sent.
 */
export type HandOver = 'sent' | 'refused' | 'blocked' | 'unauthorized' | 'unknown';

export async function handOver(
  env: Env,
  kind: MailboxKind,
  { access }: MailboxKeys,
  mime: string,
): Promise<HandOver> {
  const { name, addresses, wrap, isTaken } = PROVIDERS[kind];
  const { type, body } = wrap(Buffer.from(mime));
  let response: Response;
  try {
    response = await fetch(addressOf(env, addresses.send), {
      method: 'POST',
      headers: { authorization: `Bearer ${access}`, 'content-type': type },
      body,
      signal: AbortSignal.timeout(SEND_MS),
    });
  } catch {
    return 'unknown';
  }
  if (response.ok) return (await isTaken(response)) ? 'sent' : 'unknown';
  const reason = await response.text().catch(() => '');
  console.warn(`${name} answered ${response.status} to a mail`);
  return meaningOf(response.status, reason);
}

export function meaningOf(status: number, reason: string): HandOver {
  if (status === 401) return 'unauthorized';
  if (status === 408 || (status >= 500 && status !== 503)) return 'unknown';
  // The status can mislead: a full quota can be a 403, and an account without a mailbox a 400.
  const isPassing = [413, 429, 503].includes(status) || /limit|quota/i.test(reason);
  return isPassing || (status === 400 && !/failedPrecondition/i.test(reason)) ? 'refused' : 'blocked';
}
