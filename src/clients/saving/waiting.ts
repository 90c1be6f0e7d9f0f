import { getCachedUserId } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { getQueue } from '@/core/offline/queue';
import { syncOfflineActions, whenReplayIdle } from '@/core/offline/replay';

const SYNC_MS = 5000;

const hasWaitingChanges = async (clientId: string): Promise<boolean> =>
  (await getQueue()).some(({ entityId, userId }) => entityId === clientId && userId === getCachedUserId());

/**
 * Comes before an edit, which an older change would undo when it is sent. Answers whether one still waits:
 * then the edit must join the queue too.
 */
export async function sendWaitingChanges(clientId: string): Promise<boolean> {
  if (!(await hasWaitingChanges(clientId))) return false;
  await withTimeout(whenReplayIdle().then(syncOfflineActions), SYNC_MS).catch(() => {});
  return hasWaitingChanges(clientId);
}
