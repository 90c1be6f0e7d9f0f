import { useEffect, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { countUnbooked, getNotes } from '@/booking/notes/journal';
import { getQueueStats } from '@/core/offline/queue';
import type { HomeData } from '../day/useHomeData';

const POLL_MS = 15_000;

/** What waits on the phone: changes that aren't sent, and notes that aren't booked. */
export function useSyncCounts({ isOffline, rawJobs }: HomeData) {
  const [queuedCount, setQueuedCount] = useState(0);
  const [syncErrorCount, setSyncErrorCount] = useState(0);
  const [openNotesCount, setOpenNotesCount] = useState(0);

  useEffect(() => {
    let isCurrent = true;
    async function count(): Promise<void> {
      const [queue, notes] = await Promise.all([
        getQueueStats().catch(() => null),
        getNotes().catch(() => []),
      ]);
      if (!isCurrent) return;
      setOpenNotesCount(countUnbooked(notes));
      if (!queue) return;
      setQueuedCount(queue.queued);
      setSyncErrorCount(queue.errors);
    }
    void count();
    const polling = setInterval(() => void count(), POLL_MS);
    return () => {
      isCurrent = false;
      clearInterval(polling);
    };
  }, [isOffline, rawJobs]);

  const noteWasBooked = () => setOpenNotesCount((count) => Math.max(count - 1, 0));
  return { queuedCount, syncErrorCount, openNotesCount, noteWasBooked };
}

/**
 * Updates the bell's count once the backend has new versions of the jobs. Right after a tap, the count would be old,
 * and its many requests would delay the tap's own write.
 */
export function useNeedsYouRecount(data: Pick<HomeData, 'rawJobs' | 'pastPendingJobs' | 'owedCount'>): void {
  const { rawJobs, pastPendingJobs, owedCount } = data;
  const { refreshIfStale } = useNeedsYou();
  const versions = [...rawJobs, ...pastPendingJobs].map(({ id, updated_at }) => `${id} ${updated_at}`).join();
  useEffect(() => void refreshIfStale(), [refreshIfStale, versions, owedCount]);
}
