import { syncOfflineActions } from '@/core/offline/replay';

const RETRY_MS = 60_000;

/**
 * Sends the offline queue each minute, as a phone doesn't report that a weak signal is better again. Runs for an empty
 * queue too, as photos and series may still wait.
 */
export function keepRetryingReplay(): () => void {
  const retrying = setInterval(() => void syncOfflineActions(), RETRY_MS);
  return () => clearInterval(retrying);
}
