import { useSyncExternalStore } from 'react';
import { getCachedHasOperators, subscribeHasOperators } from '@/core/identity';

export const useHasOperators = (): boolean =>
  useSyncExternalStore(subscribeHasOperators, getCachedHasOperators);
