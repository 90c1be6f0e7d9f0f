import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';

export interface OwnProfile {
  name: string;
  email: string;
}

/** Null when there is no profile. */
export async function fetchOwnProfile(): Promise<OwnProfile | null> {
  const { id, email } = await fetchSignedInUser();
  const read = getClient().from('profiles').select('full_name, email').eq('id', id).maybeSingle();
  const profile = await dataOf(read);
  return profile && { name: profile.full_name ?? '', email: profile.email || reachable(email) };
}

/** Members who sign in by name have a made-up address, under a domain that never exists. */
const reachable = (email = ''): string => (email.endsWith('.invalid') ? '' : email);

export const setOwnClockPin = (hash: string): Promise<unknown> =>
  dataOf(getClient().rpc('set_own_clock_pin', { p_hash: hash }));
