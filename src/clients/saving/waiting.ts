import { getCachedUserId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions, whenReplayIdle } from '@/core/offline/replay';

const SYNC_MS = 5000;

const hasWaitingChanges = async (clientId: string): Promise<boolean> =>
  (await getQueue()).some(({ entityId, userId }) => entityId === clientId && userId === getCachedUserId());

/**
 * Before an edit of a client, sends the earlier changes that wait on the phone, or they would undo the edit later.
 * Returns true if some still wait: the edit must then be queued too.
 */
export async function checkWaitingAfterSync(clientId: string): Promise<boolean> {
  if (!(await hasWaitingChanges(clientId))) return false;
  await withTimeout(whenReplayIdle().then(syncOfflineActions), SYNC_MS).catch(() => {});
  return hasWaitingChanges(clientId);
}
