import { Buffer } from 'node:buffer';
import type { Env } from './answer.ts';
import { seal, unseal } from './sealed.ts';

// The tokens of users who sign in with Apple. Apple requires us to revoke them when a user deletes their account here.

const ANSWER_MS = 10_000;
const SETTINGS = [
  'APPLE_URL',
  'APPLE_TEAM_ID',
  'APPLE_CLIENT_ID',
  'APPLE_KEY_ID',
  'APPLE_KEY',
  'MAILBOX_KEY',
];

export const canEndAppleSignIns = (env: Env): boolean => SETTINGS.every((name) => env(name));

/** A row of `apple_sign_ins`. */
export interface AppleSignIn {
  user_id: string;
  /** Apple's token, encrypted by `sealedSignIn`. */
  token: string;
}

const purposeOf = (userId: string) => `Apple sign-in of ${userId}`;

export const sealedSignIn = async (env: Env, user_id: string, token: string): Promise<AppleSignIn> => ({
  user_id,
  token: await seal(env, purposeOf(user_id), { token }),
});

/** Removes the app from the user's Apple account. Safe to repeat. */
export async function endAppleSignIn(env: Env, { user_id, token }: AppleSignIn): Promise<void> {
  const opened = (await unseal(env, purposeOf(user_id), token)) as { token: string } | undefined;
  // The token is encrypted with MAILBOX_KEY. If that key has been replaced since the sign-in, the token can't be read
  // or revoked.
  if (!opened) return;
  const response = await fetch(`${env('APPLE_URL')}/auth/revoke`, {
    method: 'POST',
    body: new URLSearchParams({
      client_id: env('APPLE_CLIENT_ID')!,
      client_secret: await clientSecret(env),
      token: opened.token,
      token_type_hint: 'refresh_token',
    }),
    signal: AbortSignal.timeout(ANSWER_MS),
  });
  // Apple reports no error for a token that has ended already.
  if (!response.ok) throw new Error(`Apple answered ${response.status}: ${await response.text()}`);
}

/** A token of our own, signed with the key that Apple gave our team. */
async function clientSecret(env: Env): Promise<string> {
  const now = Math.floor(Date.now() / 1000);
  const claims = {
    iss: env('APPLE_TEAM_ID'),
    iat: now,
    exp: now + 300,
    aud: 'https://appleid.apple.com',
    sub: env('APPLE_CLIENT_ID'),
  };
  const encoded = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url');
  const content = `${encoded({ alg: 'ES256', kid: env('APPLE_KEY_ID') })}.${encoded(claims)}`;

  const pem = env('APPLE_KEY')!.replace(/-----[A-Z ]+-----|\\n|\s/g, '');
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };
  const bytes = Uint8Array.from(Buffer.from(pem, 'base64'));
  const key = await crypto.subtle.importKey('pkcs8', bytes, algorithm, false, ['sign']);
  const signature = await crypto.subtle.sign(algorithm, key, new TextEncoder().encode(content));
  return `${content}.${Buffer.from(signature).toString('base64url')}`;
}
