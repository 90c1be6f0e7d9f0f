import { toast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { dataOf, isDuplicateKey } from '@/core/net';
import { canWait } from '@/core/offline/canWait';
import { createClientOffline } from '@/core/offline/writers';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { signedInAuthor } from '@/jobs/writes/member';
import { storage } from '@/platform/storage';
import type { Client, SavedClient } from '../types';
import type { ClientRecord } from './record';

const FIRST_CLIENT_KEY = 'tavrel_first_client_added';

/** The phone creates the id, so that a client who is sent twice is stored once. */
type NewClient = ClientRecord & Pick<Client, 'id' | 'user_id'>;

export async function createClient(client: NewClient): Promise<SavedClient> {
  const author = signedInAuthor();
  try {
    const row = await withAuthRetry(() => insertClient(client));
    logger.logEvent('client_saved', { clientId: row.id, isNew: true });
    noteFirstClient(row.id).catch(() => {});
    return row;
  } catch (failure) {
    if (!canWait(failure)) throw failure;
  }
  const local = await createClientOffline(client, author);
  logger.logEvent('add_client_save_error', { outcome: 'offline_create', is_edit: false });
  toast(t('clientForm.savedOfflineCreate'));
  return { ...client, ...local };
}

async function insertClient(client: NewClient): Promise<Client> {
  try {
    return await dataOf(getClient().from('clients').insert(client).select().single());
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    // An earlier save has created the client.
    const { id, user_id, ...record } = client;
    return dataOf(getClient().from('clients').update(record).match({ id, user_id }).select().single());
  }
}

async function noteFirstClient(clientId: string): Promise<void> {
  if (await storage.get(FIRST_CLIENT_KEY)) return;
  await storage.set(FIRST_CLIENT_KEY, '1');
  logger.logEvent('first_client_added', { clientId });
}
