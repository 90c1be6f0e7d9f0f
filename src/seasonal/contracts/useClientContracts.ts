import { useCallback, useEffect, useRef, useState } from 'react';
import { canUseContracts } from '@/app/capabilities';
import { getCachedBusinessId } from '@/core/identity';
import type { Contract } from './contractRow';
import { businessHasAnyContract, listClientContracts, probeContracts } from './store';

interface State {
  /**
   * Whether this member can see and write contracts. A check that fails on a weak signal makes this false for a while:
   * hide the list then, but never an open editor.
   */
  available: boolean;
  /** The newest first. A failed load keeps the earlier contracts. */
  contracts: Contract[];
  loading: boolean;
  loadFailed: boolean;
  /** Whether any client of the business has a contract. Null while unknown. */
  hasBusinessContracts: boolean | null;
}

export interface ClientContracts extends State {
  refresh: () => Promise<void>;
}

const NOTHING_READ = { contracts: [], loading: false, loadFailed: false, hasBusinessContracts: null };

export function useClientContracts(clientId: string | null | undefined): ClientContracts {
  const [held, setHeld] = useState<State & { clientId?: string | null }>({
    ...NOTHING_READ,
    available: false,
  });
  const loads = useRef(0);

  const refresh = useCallback(async (): Promise<void> => {
    const load = ++loads.current;
    /** Returns false if a newer load has begun. */
    function show(change: Partial<State>): boolean {
      if (load !== loads.current) return false;
      setHeld((before) => ({
        ...before,
        ...(before.clientId !== clientId && NOTHING_READ),
        clientId,
        ...change,
      }));
      return true;
    }

    const businessId = getCachedBusinessId();
    if (!clientId || !businessId || !canUseContracts(businessId)) {
      show({ available: false, loading: false });
      return;
    }
    show({ loading: true });
    const available = (await probeContracts(businessId)) === 'present';
    if (!show({ available, loading: available }) || !available) return;

    const found = await listClientContracts(businessId, clientId);
    if (!found.ok) {
      show(
        found.code === 'unavailable'
          ? { available: false, loading: false }
          : { loadFailed: true, loading: false },
      );
      return;
    }
    const contracts = found.value;
    if (!show({ contracts, loadFailed: false })) return;
    const hasBusinessContracts = contracts.length > 0 || (await businessHasAnyContract(businessId));
    show({ hasBusinessContracts, loading: false });
  }, [clientId]);

  useEffect(() => {
    void refresh();
    return () => void (loads.current += 1);
  }, [refresh]);

  const { clientId: readFor, ...state } = held;
  return { ...state, ...(readFor !== clientId && NOTHING_READ), refresh };
}
