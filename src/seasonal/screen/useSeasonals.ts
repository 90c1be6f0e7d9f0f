import { useMemo, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedBusinessId } from '@/core/identity';
import { summarize, type SeasonalSummary } from '../agreements';
import { loadSeasonals } from '../seasonalsData';
import type { SeasonalAgreement } from '../types';

export interface Seasonals {
  agreements: readonly SeasonalAgreement[];
  summary: SeasonalSummary;
  /** While a load runs and none has succeeded yet. */
  loading: boolean;
  /** While the user waits for a pull to refresh. */
  refreshing: boolean;
  /** The last attempt failed: what is shown may be old. */
  loadFailed: boolean;
  loadedOnce: boolean;
  /** Never throws. */
  refresh: (options?: { pull?: boolean }) => Promise<void>;
}

const NONE: SeasonalAgreement[] = [];

/** The business's seasonal agreements, or one client's. Reads nothing if `isOn` is false. */
export function useSeasonals(clientId?: string, isOn = true): Seasonals {
  const businessId = isOn ? getCachedBusinessId() : null;
  const { data, failure, reload } = useLoad(
    async () => businessId && loadSeasonals(businessId, clientId),
    [businessId, clientId],
  );
  const [refreshing, setRefreshing] = useState(false);
  const refresh = useStableCallback(async ({ pull = false } = {}) => {
    if (pull) setRefreshing(true);
    await reload();
    if (pull) setRefreshing(false);
  });

  const agreements = data || NONE;
  const summary = useMemo(() => summarize(agreements), [agreements]);
  return {
    agreements,
    summary,
    loading: data === undefined && !failure,
    refreshing,
    loadFailed: !!failure,
    loadedOnce: !!data,
    refresh,
  };
}
