/*
 * Reads and writes the member's row in `profiles` for the push code: the one push token it holds,
 * and the home address. The row gives back a hash of the token, so a token is written as it is but
 * compared by its SHA-256.
 */
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { sha256 } from '@/platform/hash';

// When a token is written to `push_token`, the server replaces it with its SHA-256.

const CLEAR_MS = 3000;

const profiles = () => getClient().from('profiles');

export async function checkPushTokenSaved(userId: string, token: string): Promise<boolean> {
  const { push_token } = await dataOf(profiles().select('push_token').eq('id', userId).single());
  return push_token === (await sha256(token));
}

export async function savePushToken(userId: string, token: string | null): Promise<void> {
  await dataOf(profiles().update({ push_token: token }).eq('id', userId).select('id').single());
}

/** Changes nothing if another phone has registered since. */
export async function clearPushToken(userId: string, token: string): Promise<void> {
  // Matching the id and the hash in the update itself leaves no gap between check and write in
  // which a newer phone's token could be lost.
  const own = { id: userId, push_token: await sha256(token) };
  await dataOf(profiles().update({ push_token: null }).match(own), CLEAR_MS);
}

export async function sessionUserId(): Promise<string | null> {
  return (await getClient().auth.getSession()).data.session?.user.id ?? null;
}

export async function fetchHomeAddress(userId: string): Promise<string | null> {
  return (await dataOf(profiles().select('home_address').eq('id', userId).single())).home_address;
}
