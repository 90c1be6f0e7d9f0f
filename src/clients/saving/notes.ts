import { getClient } from '@/core/backend/state';
import { saveEdit } from '@/core/edits';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { changeCachedClient, getCachedClients } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import { updateClientOffline } from '@/core/offline/writers';
import { withAuthRetry } from '@/core/session';
import { signedInAuthor } from '@/jobs/writes/member';
import { NOTES } from './record';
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

export interface SavedNotes {
  /** As they now are: where somebody else has changed them too, the user may have kept those. */
  notes: string;
  /** They wait on the phone for a signal. */
  isQueued: boolean;
}

/**
 * `known` are the notes as the user began to change them. Returns null when somebody else has changed them since, and
 * the user goes back to their own.
 */
export async function saveClientNotes(
  clientId: string,
  notes: string,
  known?: string | null,
): Promise<SavedNotes | null> {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('Not signed in');
  const author = signedInAuthor();
  const hasWaiting = await sendWaitingChanges(clientId);
  // What still waits on the phone is known here, but not stored yet: that is nobody else's change.
  const edit = {
    loaded: { notes: known },
    changes: { notes },
    together: hasWaiting ? [] : [NOTES],
    ms: 8000,
  };
  let saved: { notes?: string | null } | null | undefined;
  try {
    saved = await withAuthRetry(() => saveEdit('clients', { id: clientId, user_id: businessId }, edit));
  } catch (failure) {
    // Without a row, perhaps the client itself still waits on the phone.
    if (!canWait(failure) && Object(failure).code !== 'PGRST116') throw failure;
  }
  if (saved === null) return null;
  if (saved) await changeCachedClient(clientId, { notes: saved.notes });
  if (!saved || hasWaiting) await updateClientOffline(clientId, { notes }, null, author);
  return { notes: saved ? (saved.notes ?? '') : notes, isQueued: !saved };
}
