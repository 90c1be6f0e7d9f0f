import { getClient } from '@/core/backend/state';
import { dataOf, isOfflineFailure } from '@/core/net';
import { getCachedClients } from '@/core/offline/caches';
import type { SavedClient } from '../types';

/** The whole row, or null. The phone's copy is used offline, and while it has unsent changes. */
export async function loadClient(businessId: string, clientId: string): Promise<SavedClient | null> {
  const cached = (await getCachedClients()).find(({ id }) => id === clientId) as SavedClient | undefined;
  if (cached?._dirty) return cached;
  try {
    return await dataOf(
      getClient().from('clients').select('*').match({ id: clientId, user_id: businessId }).maybeSingle(),
    );
  } catch (error) {
    if (cached && isOfflineFailure(error)) return cached;
    throw error;
  }
}
