import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf, isOfflineFailure } from '@/core/net';
import { changeCachedClient, getCachedClients } from '@/core/offline/caches';
import { updateClientOffline } from '@/core/offline/writers';
import { isAuthError, withAuthRetry } from '@/core/session';
import { signedInAuthor } from '@/jobs/writes/member';
import { sendWaitingChanges } from './waiting';

/** The note for every visit; null when neither the backend nor the phone knows the client. */
export async function loadClientNotes(clientId: string): Promise<string | null> {
  try {
    const client = await dataOf(
      getClient().from('clients').select('notes').eq('id', clientId).single(),
      8000,
    );
    return client.notes ?? '';
  } catch {
    const kept = (await getCachedClients()).find(({ id }) => id === clientId);
    return kept ? (kept.notes ?? '') : null;
  }
}

export async function saveClientNotes(clientId: string, notes: string): Promise<'saved' | 'queued'> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Not signed in');
  const author = signedInAuthor();
  const hasWaiting = await sendWaitingChanges(clientId);
  let isSaved = false;
  try {
    const changed = await withAuthRetry(() =>
      dataOf(
        getClient()
          .from('clients')
          .update({ notes })
          .eq('id', clientId)
          .eq('user_id', businessId)
          .select('id'),
        8000,
      ),
    );
    isSaved = changed.length > 0;
  } catch (error) {
    const isUnreached = isOfflineFailure(error) || /network|fetch/i.test(String(error));
    if (!isUnreached && !isAuthError(error)) throw error;
  }
  if (isSaved) await changeCachedClient(clientId, { notes });
  // Without a row, perhaps the client itself still waits on the phone.
  if (!isSaved || hasWaiting) await updateClientOffline(clientId, { notes }, null, author);
  return isSaved ? 'saved' : 'queued';
}
