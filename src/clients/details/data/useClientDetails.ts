import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { currentBusinessId } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { onAppStateChange } from '@/platform/appState';
import { createDetailsStore } from './detailsStore';

const POLL_EVERY_MS = 3000;
const POLL_FOR_MS = 15_000;

export type LoadedDetails = ReturnType<typeof useClientDetails>;

/** Simultaneous calls of `refetch` usually share one load. */
export function useClientDetails(clientId: string) {
  const businessId = currentBusinessId();
  const { seeFinances } = useOfficePermissions();
  const store = useMemo(() => createDetailsStore(businessId, clientId), [businessId, clientId]);

  useEffect(() => void store.reload(), [store, seeFinances]);
  useEffect(() => pollAfterEachReturn(store.poll), [store]);

  const { refetch, updateClient, updateAuthority } = store;
  return { ...useSyncExternalStore(store.subscribe, store.get), refetch, updateClient, updateAuthority };
}

/**
 * While the user was away, the client may have paid or set up AutoPay. The card processor reports that seconds later.
 */
function pollAfterEachReturn(poll: () => void): () => void {
  let repeat: ReturnType<typeof setInterval> | undefined;
  const stopListening = onAppStateChange((state) => {
    if (state !== 'active') return;
    const until = Date.now() + POLL_FOR_MS;
    clearInterval(repeat);
    repeat = setInterval(() => {
      if (Date.now() >= until) clearInterval(repeat);
      poll();
    }, POLL_EVERY_MS);
    poll();
  });
  return () => {
    stopListening();
    clearInterval(repeat);
  };
}
