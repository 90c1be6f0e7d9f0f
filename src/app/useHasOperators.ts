import { useSyncExternalStore } from 'react';
import { getCachedHasOperators, subscribeHasOperators } from '@/core/identity';

/** Whether the business has active field crew. Renders again when that changes. */
export const useHasOperators = (): boolean =>
  useSyncExternalStore(subscribeHasOperators, getCachedHasOperators);
