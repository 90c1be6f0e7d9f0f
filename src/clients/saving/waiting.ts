import { getCachedUserId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions, whenReplayIdle } from '@/core/offline/replay';

const SYNC_MS = 5000;

const hasWaitingChanges = async (clientId: string): Promise<boolean> =>
  (await getQueue()).some(({ entityId, userId }) => entityId === clientId && userId === getCachedUserId());

/**
 * Sends a client's older changes, which would undo an edit later. Call it before the edit, which must be queued too if
 * this returns true.
 */
export async function sendWaitingChanges(clientId: string): Promise<boolean> {
  if (!(await hasWaitingChanges(clientId))) return false;
  await withTimeout(whenReplayIdle().then(syncOfflineActions), SYNC_MS).catch(() => {});
  return hasWaitingChanges(clientId);
}
