import { getWaitingJobChanges } from '@/core/offline/caches';
import { syncOfflineActions, whenReplayIdle } from '@/core/offline/replay';

export const waitingChangesOf = async (ids: string[]) =>
  (await getWaitingJobChanges()).filter(({ entityId }) => ids.includes(entityId));

/** Replays the offline queue, if it holds a change of one of these jobs. */
export async function sendQueueFor(ids: string[]): Promise<void> {
  if (!(await waitingChangesOf(ids)).length) return;
  await whenReplayIdle();
  await syncOfflineActions();
  // Another caller may have started the replay, in which case the call above did nothing.
  await whenReplayIdle();
}
