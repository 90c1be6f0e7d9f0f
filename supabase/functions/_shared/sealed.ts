import { Buffer } from 'node:buffer';
import type { Env } from './answer.ts';

// Values that only we can read or make, such as the keys of owners' mailboxes. Each is sealed for one purpose, and
// opens for no other.

const IV_BYTES = 12;

async function keyOf(env: Env, name: string): Promise<CryptoKey> {
  const secret = env(name);
  if (!secret) throw new Error(`${name} is not set`);
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(secret));
  return crypto.subtle.importKey('raw', bytes, 'AES-GCM', false, ['encrypt', 'decrypt']);
}

const settingsOf = (purpose: string, iv: Uint8Array<ArrayBuffer>) => ({
  name: 'AES-GCM',
  iv,
  additionalData: new TextEncoder().encode(purpose),
});

/** `key` names the setting with the secret. Each region has its own "MAILBOX_KEY". All share "SITE_KEY". */
export async function seal(env: Env, purpose: string, value: object, key = 'MAILBOX_KEY'): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const text = new TextEncoder().encode(JSON.stringify(value));
  const sealed = await crypto.subtle.encrypt(settingsOf(purpose, iv), await keyOf(env, key), text);
  return Buffer.concat([iv, new Uint8Array(sealed)]).toString('base64url');
}

/** Undefined for anything that we didn't seal for this purpose. */
export async function unseal(
  env: Env,
  purpose: string,
  sealed: string,
  key = 'MAILBOX_KEY',
): Promise<unknown> {
  const bytes = Uint8Array.from(Buffer.from(sealed, 'base64url'));
  const [iv, text] = [bytes.slice(0, IV_BYTES), bytes.slice(IV_BYTES)];
  try {
    const opened = await crypto.subtle.decrypt(settingsOf(purpose, iv), await keyOf(env, key), text);
    return JSON.parse(new TextDecoder().decode(opened));
  } catch {
    return undefined;
  }
}
