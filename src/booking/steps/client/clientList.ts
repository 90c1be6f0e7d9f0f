import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { type CachedClient, getCachedClients, mergeServerClients } from '@/core/offline/caches';
import { compareNames } from '../../../../supabase/functions/_shared/names';
import type { BookingClient } from '../../types';

const LIST_MS = 12_000;

/** The clients who can be booked, by name. */
function visible(clients: readonly CachedClient[]): BookingClient[] {
  return clients
    .filter(({ id, archived }) => typeof id === 'string' && !archived)
    .map((client) => ({ ...client, name: client.name ?? '' }))
    .sort((a, b) => compareNames(a.name, b.name));
}

/** The phone's copy of the clients, with new ones that wait to be sent. */
export const readSavedClients = async (): Promise<BookingClient[]> => visible(await getCachedClients());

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
