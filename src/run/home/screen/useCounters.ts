import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useNeedsYou } from '@/app/attention/needsYou';
import { countUnbooked, getNotes } from '@/booking/notes/journal';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { countedOf } from '@/core/net';
import { getQueueStats } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { fetchPhotoCountsForJobs } from '@/jobs/photos/service';
import type { HomeData } from '../day/useHomeData';

const POLL_MS = 15_000;
const RETRY_MS = 60_000;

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

  // A signal that was only weak comes back without a word from the phone.
  useEffect(() => {
    if (!queuedCount) return undefined;
    const retrying = setInterval(() => void syncOfflineActions(), RETRY_MS);
    return () => clearInterval(retrying);
  }, [queuedCount]);

  const noteWasBooked = () => setOpenNotesCount((count) => Math.max(count - 1, 0));
  return { queuedCount, syncErrorCount, openNotesCount, noteWasBooked };
}

/**
 * Has the bell count anew when the backend has other versions of the jobs. Not at the tap: it would count the old
 * ones, with ten requests that the tap's own write has to wait behind.
 */
export function useNeedsYouRecount(data: Pick<HomeData, 'rawJobs' | 'pastPendingJobs' | 'owedCount'>): void {
  const { rawJobs, pastPendingJobs, owedCount } = data;
  const { refresh } = useNeedsYou();
  const versions = [...rawJobs, ...pastPendingJobs].map(({ id, updated_at }) => `${id} ${updated_at}`).join();
  useEffect(() => void refresh(), [refresh, versions, owedCount]);
}

/** The ids of the day's jobs: the same list for as long as they are the same. */
export function useJobIds({ rawJobs }: HomeData): string[] {
  const joined = rawJobs.map(({ id }) => id).join();
  return useMemo(() => (joined ? joined.split(',') : []), [joined]);
}

/** By job id. */
export function usePhotoCounts(jobIds: string[]): Record<string, number> {
  const [counts, setCounts] = useState({});
  useEffect(() => {
    let isCurrent = true;
    const counting = jobIds.length ? fetchPhotoCountsForJobs(jobIds) : Promise.resolve({});
    counting.then(
      (found) => isCurrent && setCounts(found),
      () => {},
    );
    return () => void (isCurrent = false);
  }, [jobIds]);
  return counts;
}

/** How many clients the business has; null until they are counted. */
export function useActiveClients({ rawJobs, loading, userProfile }: HomeData) {
  const [activeClientCount, setCount] = useState<number | null>(null);
  const jobCount = rawJobs.length;

  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!businessId) return undefined;
    let isCurrent = true;
    countActiveClients(businessId).then(
      (count) => isCurrent && count !== null && setCount(count),
      () => {},
    );
    return () => void (isCurrent = false);
  }, [jobCount, loading]);

  const isEmpty = activeClientCount === 0;
  const [wasEmpty, setWasEmpty] = useState(false);
  const hasEmptyState = isEmpty && (wasEmpty || (!loading && !!userProfile?.business_name));
  if (hasEmptyState !== wasEmpty) setWasEmpty(hasEmptyState);
  const logEmptyState = useEffectEvent(() =>
    logger.logEvent('home_empty_state_shown', {
      variant: 'add_first_client',
      activeClientCount,
      stripe_onboarded: !!userProfile?.stripe_onboarded,
    }),
  );
  useEffect(() => {
    if (wasEmpty) logEmptyState();
  }, [wasEmpty]);

  return { activeClientCount, clientWasAdded: () => setCount((count) => (count ?? 0) + 1) };
}

async function countActiveClients(businessId: string): Promise<number | null> {
  const clients = getClient().from('clients').select('id', { count: 'exact', head: true });
  return (await countedOf(clients.eq('user_id', businessId).not('archived', 'is', true), 8000)).count;
}
