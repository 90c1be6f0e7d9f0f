import { getQueueStats } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';

const RETRY_MS = 60_000;

/** A signal that was only weak comes back without a word from the phone. Answers how to stop. */
export function keepRetryingReplay(): () => void {
  const retrying = setInterval(() => void retry(), RETRY_MS);
  return () => clearInterval(retrying);
}

async function retry(): Promise<void> {
  const stats = await getQueueStats().catch(() => null);
  if (stats?.queued) await syncOfflineActions();
}
