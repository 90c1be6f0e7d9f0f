import { getClient } from '@/core/backend/state';
import type { Update } from '@/core/database';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { changeCachedClient } from '@/core/offline/caches';
import { updateClientOffline } from '@/core/offline/writers';
import { signedInAuthor } from '@/jobs/writes/member';
import { checkWaitingAfterSync } from './waiting';

/** Saves single columns of a client outside the form. Throws if the backend didn't save them. */
export async function saveClientColumns(clientId: string, columns: Update<'clients'>): Promise<void> {
  const businessId = getCachedBusinessId();
  const author = signedInAuthor();
  const hasWaiting = await checkWaitingAfterSync(clientId);
  const write = getClient()
    .from('clients')
    .update(columns)
    .match({ id: clientId, ...(businessId && { user_id: businessId }) });
  await dataOf(write.select('id').single(), 8000);
  await changeCachedClient(clientId, columns);
  // An older edit that still waits on the phone would overwrite this one, so this one is queued as well.
  if (hasWaiting) await updateClientOffline(clientId, columns, null, author);
}
