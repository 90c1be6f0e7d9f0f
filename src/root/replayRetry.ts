import { syncOfflineActions } from '@/core/offline/replay';

const RETRY_MS = 60_000;

/**
 * A signal that was only weak comes back without a word from the phone. With an empty queue too: photos and series may
 * still wait. Answers how to stop.
 */
export function keepRetryingReplay(): () => void {
  const retrying = setInterval(() => void syncOfflineActions(), RETRY_MS);
  return () => clearInterval(retrying);
}
