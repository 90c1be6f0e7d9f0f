import { createContext, useContext } from 'react';
import { NO_COUNTS, type NeedsYouCounts } from './counts';

export interface NeedsYou {
  counts: NeedsYouCounts;
  total: number;
  /** Until this is "counted", a count of 0 can mean "unknown". */
  progress: 'counting' | 'failed' | 'counted';
  /** A bank is linked, and its payments have been counted. */
  hasBankNews: boolean;
  /** Never fails. */
  refresh: () => Promise<void>;
  /** Like `refresh`, but keeps the counts from the app's start while they are fresh: see `trackFreshness`. */
  refreshIfStale: () => Promise<void>;
}

export const NeedsYouContext = createContext<NeedsYou>({
  counts: NO_COUNTS,
  total: 0,
  progress: 'counted',
  hasBankNews: false,
  refresh: async () => {},
  refreshIfStale: async () => {},
});

export const useNeedsYou = () => useContext(NeedsYouContext);
