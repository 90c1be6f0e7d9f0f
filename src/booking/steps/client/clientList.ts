import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf, withTimeout } from '@/core/net';
import { type CachedClient, getCachedClients, mergeServerClients } from '@/core/offline/caches';
import { compareNames } from '../../../../supabase/functions/_shared/names';
import type { BookingClient } from '../../types';

const LIST_MS = 12_000;
const READ_MS = 8000;

/** The clients who can be booked, by name. */
function visible(clients: readonly CachedClient[]): BookingClient[] {
  return clients
    .filter(({ id, archived }) => typeof id === 'string' && !archived)
    .map((client) => ({ ...client, name: client.name ?? '' }))
    .sort((a, b) => compareNames(a.name, b.name));
}

/** The phone's copy of the clients, with new ones that wait to be sent. */
export const readSavedClients = async (): Promise<BookingClient[]> => visible(await getCachedClients());

/** Null while the phone knows no business and nobody is signed in. */
export async function findBusinessId(): Promise<string | null> {
  const known = getCachedBusinessId();
  if (known) return known;
  const answer = await withTimeout(getClient().auth.getSession(), READ_MS).catch((failure: unknown) =>
    console.warn('[StepClient] session read failed:', failure),
  );
  return answer?.data.session?.user.id ?? null;
}

/** Reads the clients, and stores them for use without a network. */
export async function fetchLiveClients(businessId: string): Promise<BookingClient[]> {
  const read = getClient()
    .from('clients')
    .select('*')
    .eq('user_id', businessId)
    .not('archived', 'is', true)
    .order('name');
  return visible(await mergeServerClients(await dataOf(read, LIST_MS)));
}
