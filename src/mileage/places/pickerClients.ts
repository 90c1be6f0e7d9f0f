/*
 * Supplies the clients for the place picker from two loads that run side by side, the phone's
 * cache and the backend. Both go through the same conversion, which leaves out archived clients
 * and those without a name.
 */
import { useLoad } from '@/app/ui/useLoad';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { type CachedClient, getCachedClients } from '@/core/offline/caches';
import type { PickerClient } from './tripPlace';

const MOST_CLIENTS = 2000;

/**
 * The defaults turn fields that a row lacks into null, the value `clientPlace` tests a position
 * for.
 */
const toPickerClients = (rows: readonly CachedClient[]): PickerClient[] =>
  rows.flatMap(({ id, name, archived, address_text = null, lat = null, lng = null }) =>
    name?.trim() && !archived ? { id, name, address_text, lat, lng } : [],
  );

async function loadPickerClients(businessId: string): Promise<PickerClient[]> {
  const clients = getClient()
    .from('clients')
    .select('id, name, address_text, lat, lng')
    .eq('user_id', businessId)
    .not('archived', 'is', true)
    .order('name')
    .limit(MOST_CLIENTS);
  return toPickerClients(await dataOf(clients));
}

/** The phone's stored clients until the backend's have loaded. If there are none, the user types the place. */
export function usePickerClients(businessId: string): readonly PickerClient[] {
  const { data: cached = [] } = useLoad(async () => toPickerClients(await getCachedClients()), []);
  const { data: live = [] } = useLoad(() => loadPickerClients(businessId), [businessId]);
  // An empty backend list also leaves the cached clients in place.
  return live.length ? live : cached;
}
