import { useSyncExternalStore } from 'react';
import { getCachedHasOperators, subscribeHasOperators } from '@/core/identity';

/** Whether the business has active field crew. The view is drawn anew when the first member comes or the last goes. */
export const useHasOperators = (): boolean =>
  useSyncExternalStore(subscribeHasOperators, getCachedHasOperators);
