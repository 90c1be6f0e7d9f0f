import { currentBusinessId } from '@/core/identity';
import { useCallback, useEffect, useRef, useState } from 'react';
import { isNetReachable, isOfflineFailure, withTimeout } from '@/core/net';
import { fetchAutopayClientIds } from '@/invoicing/charging/authorities';
import { network } from '@/platform/network';
import type { BookingClient } from '../../types';
import { fetchLiveClients, readSavedClients } from './clientList';

/** "cache": the phone's copy is shown. "offline": there is neither a network nor a copy. */
export type ClientSource = 'live' | 'cache' | 'offline' | 'error';

interface ClientList {
  clients: readonly BookingClient[];
  autopayIds: ReadonlySet<string>;
  source: ClientSource;
  isLoading: boolean;
}

const MARKS_MS = 8000;

const warn = (what: string) => (failure: unknown) => console.warn(`[StepClient] ${what} failed:`, failure);

/** Shows the phone's copy at once, then returns the loaded list and its source. */
async function loadClients(show: (change: Partial<ClientList>) => void): Promise<Partial<ClientList>> {
  const saved = await readSavedClients().catch(warn('saved list'));
  const hasCopy = !!saved?.length;
  if (hasCopy) show({ clients: saved });
  const unreached = { source: hasCopy ? 'cache' : 'offline' } as const;
  try {
    if (!isNetReachable(await network.read())) return unreached;
    const businessId = currentBusinessId();
    if (!businessId) return { source: hasCopy ? 'cache' : 'error' };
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
