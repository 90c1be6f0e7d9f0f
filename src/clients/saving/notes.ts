import { getClient } from '@/core/backend/state';
import { saveEdit } from '@/core/edits';
import { requireBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { changeCachedClient, getCachedClients } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import { updateClientOffline } from '@/core/offline/writers';
import { withAuthRetry } from '@/core/session';
import { signedInAuthor } from '@/jobs/writes/member';
import { NOTES } from './record';
import { checkWaitingAfterSync } from './waiting';

/** The client's notes, or the phone's copy of them. Null if neither can be read. */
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
  /** The notes as they are now. If somebody else has changed them too, the user may have chosen that version. */
  notes: string;
  /** The notes wait on the phone to be sent. */
  isQueued: boolean;
}

/**
 * `known`: the notes before the user's changes. If somebody else has changed them since, the user is asked which
 * version to keep. Returns null if the user chooses neither.
 */
export async function saveClientNotes(
  clientId: string,
  notes: string,
  known?: string | null,
): Promise<SavedNotes | null> {
  const businessId = requireBusinessId();
  const author = signedInAuthor();
  const hasWaiting = await checkWaitingAfterSync(clientId);
  // If the user's older notes still wait on the phone, the stored ones differ from `known`. `saveEdit` would take this
  // for somebody else's edit, and ask which version to keep. With an empty `together`, it doesn't ask.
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
    // No row: perhaps the client itself still waits on the phone.
    if (!canWait(failure) && Object(failure).code !== 'PGRST116') throw failure;
  }
  if (saved === null) return null;
  if (saved) await changeCachedClient(clientId, { notes: saved.notes });
  if (!saved || hasWaiting) {
    await updateClientOffline(clientId, { notes }, null, { ...author, seen: { notes: known } });
  }
  return { notes: saved ? (saved.notes ?? '') : notes, isQueued: !saved };
}
