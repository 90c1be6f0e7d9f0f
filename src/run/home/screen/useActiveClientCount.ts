import { useEffect, useEffectEvent, useState } from 'react';
import { countActiveClients } from '@/clients/clientListData';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import type { HomeData } from '../day/useHomeData';

/** How many clients the business has; null until they are counted. */
export function useActiveClientCount({ rawJobs, loading, loadCount, userProfile }: HomeData) {
  const [activeClientCount, setCount] = useState<number | null>(null);
  // Counts during the first load, but not again when it ends.
  const countedFor = loadCount > 1 ? `${rawJobs.length} ${loading}` : 'first load';

  useEffect(() => {
    const businessId = getCachedBusinessId();
    if (!businessId) return undefined;
    let isCurrent = true;
    countActiveClients(businessId).then(
      (count) => isCurrent && count !== null && setCount(count),
      () => {},
    );
    return () => void (isCurrent = false);
  }, [countedFor]);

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
