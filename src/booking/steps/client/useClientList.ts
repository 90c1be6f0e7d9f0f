import { useCallback, useEffect, useRef, useState } from 'react';
import { isNetReachable, isOfflineFailure, withTimeout } from '@/core/net';
import { fetchAutopayClientIds } from '@/payments/authorities';
import { network } from '@/platform/network';
import type { BookingClient } from '../../types';
import { fetchLiveClients, findBusinessId, readSavedClients } from './clientList';

/** "cache" is the phone's copy for want of a network; "offline" is the same without a copy. */
export type ClientSource = 'live' | 'cache' | 'offline' | 'error';

interface ClientList {
  clients: readonly BookingClient[];
  autopayIds: ReadonlySet<string>;
  source: ClientSource;
  isLoading: boolean;
}

const MARKS_MS = 8000;

const warn = (what: string) => (failure: unknown) => console.warn(`[StepClient] ${what} failed:`, failure);

/** Shows the phone's copy at once, and answers where the list has come from in the end. */
async function loadClients(show: (change: Partial<ClientList>) => void): Promise<Partial<ClientList>> {
  const saved = await readSavedClients().catch(warn('saved list'));
  const hasCopy = !!saved?.length;
  if (hasCopy) show({ clients: saved });
  const unreached = { source: hasCopy ? 'cache' : 'offline' } as const;
  try {
    if (!isNetReachable(await network.read())) return unreached;
    const businessId = await findBusinessId();
    if (!businessId) return { source: hasCopy ? 'cache' : 'error' };
    // The list doesn't wait for its marks.
    const marks = withTimeout(fetchAutopayClientIds(businessId), MARKS_MS);
    marks.then((autopayIds) => show({ autopayIds }), warn('AutoPay marks'));
    return { clients: await fetchLiveClients(businessId), source: 'live' };
  } catch (failure) {
    warn('live list')(failure);
    return isOfflineFailure(failure) ? unreached : { source: 'error' };
  }
}

export function useClientList() {
  const [list, setList] = useState<ClientList>({
    clients: [],
    autopayIds: new Set(),
    source: 'live',
    isLoading: true,
  });
  const attempts = useRef(0);

  const reload = useCallback(async () => {
    const attempt = ++attempts.current;
    const show = (change: Partial<ClientList>) => {
      if (attempt === attempts.current) setList((before) => ({ ...before, ...change }));
    };
    show({ isLoading: true });
    show({ ...(await loadClients(show)), isLoading: false });
  }, []);

  useEffect(() => void reload(), [reload]);

  return { ...list, reload };
}
