import { createContext, useContext } from 'react';
import { NO_COUNTS, type NeedsYouCounts } from './counts';

export interface NeedsYou {
  counts: NeedsYouCounts;
  total: number;
  /** Until all was counted once, a 0 can mean that nobody knows. */
  progress: 'counting' | 'failed' | 'counted';
  /** A bank is linked, and it is known what waits of its payments. */
  hasBankNews: boolean;
  /** Never fails. */
  refresh: () => Promise<void>;
  /** The same, unless the start's own count went well moments ago and nothing was written since. */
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
