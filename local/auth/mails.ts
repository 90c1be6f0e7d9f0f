import { createHmac, randomBytes, randomInt } from 'node:crypto';
import type { PoolClient } from 'pg';
import type { RegionSetup } from '../region.ts';
import type { Flow } from './flow.ts';
import { landingPage } from './landing.ts';
import { sha256 } from './secrets.ts';
import { authSetting } from './settings.ts';
import type { UserRow } from './users.ts';

export type MailType = 'signup' | 'magiclink' | 'recovery' | 'email_change';

const SUBJECTS: Record<MailType, string> = {
  signup: 'Confirm your e-mail address',
  magiclink: 'Your sign-in link',
  recovery: 'Reset your password',
  email_change: 'Confirm the change of your e-mail address',
};

interface TokenMail {
  userId: string;
  type: MailType;
  to: string;
  redirectTo?: string;
  flow?: Flow;
}

/** Sends a link and a code for the same purpose. They replace those that were sent before. */
export async function mailToken(setup: RegionSetup, mail: TokenMail): Promise<void> {
  const { userId, type, to, redirectTo, flow } = mail;
  const token = randomBytes(24).toString('base64url');
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  await setup.db.query(
    `insert into auth.one_time_tokens
       (user_id, type, sent_to, link_hash, code_hash, code_challenge, code_challenge_method)
     values ($1, $2, $3, $4, $5, $6, $7)
     on conflict (user_id, type, sent_to) do update set link_hash = excluded.link_hash,
       code_hash = excluded.code_hash, code_challenge = excluded.code_challenge,
       code_challenge_method = excluded.code_challenge_method, created_at = now()`,
    [userId, type, to, sha256(token), codeHash(setup, to, code), flow?.challenge, flow?.method],
  );
  // The same link as in the templates of `docs/hosting.md`. The service's own link, `/verify`, works only once, and a
  // mail scanner may open it first.
  const page = new URL(setup.settings.SITE_URL!);
  page.search = new URLSearchParams({
    token_hash: token,
    type,
    to: landingPage(setup, redirectTo).href,
  }).toString();
  setup.outbox.send({
    kind: 'email',
    to,
    subject: SUBJECTS[type],
    body: `${SUBJECTS[type]}:\n${page.href}\n\nOr enter this code: ${code}\n`,
  });
}

/** The holder of the old address must agree too, so both addresses get a mail, the old one first. */
export async function mailEmailChange(
  setup: RegionSetup,
  user: UserRow,
  options: Pick<TokenMail, 'redirectTo' | 'flow'>,
): Promise<void> {
  for (const to of [user.email_confirmed_at && user.email, user.email_change]) {
    if (to) await mailToken(setup, { ...options, userId: user.id, type: 'email_change', to });
  }
}

export interface RedeemedToken {
  user_id: string;
  type: MailType;
  code_challenge: string | null;
  code_challenge_method: Flow['method'] | null;
}

/** Uses up a mailed link or code. Undefined if it is unknown, used or too old. */
export async function redeemToken(
  setup: RegionSetup,
  tx: PoolClient,
  types: MailType[],
  secret: { token: string } | { email: string; code: string },
): Promise<RedeemedToken | undefined> {
  const [condition, values] =
    'token' in secret
      ? ['link_hash = $3', [sha256(secret.token)]]
      : ['sent_to = $3 and code_hash = $4', [secret.email, codeHash(setup, secret.email, secret.code)]];
  const { rows } = await tx.query<RedeemedToken>(
    `delete from auth.one_time_tokens
     where type = any($1) and created_at > now() - make_interval(secs => $2) and ${condition} returning *`,
    [types, authSetting(setup, 'AUTH_MAILED_TOKEN_SECONDS'), ...values],
  );
  return rows[0];
}

// Uses the region's secret: a plain hash of six digits is soon guessed.
const codeHash = ({ keys }: RegionSetup, email: string, code: string) =>
  createHmac('sha256', keys.secret).update(`code:${email}:${code}`).digest('base64url');
