import { useSyncExternalStore } from 'react';
import { getCachedHasOperators, subscribeHasOperators } from '@/core/identity';

/** Like `getCachedHasOperators`, but renders again when it changes. */
export const useHasOperators = (): boolean =>
  useSyncExternalStore(subscribeHasOperators, getCachedHasOperators);
