import { useEffect, useEffectEvent, useState } from 'react';
import type { Row } from '@/core/database';
import { getCachedBusinessId, noteOnlinePaymentsFrom } from '@/core/identity';
import { fetchBusinessProfile } from '../../setupGate/setupData';
import { useInvoiceSetup } from '../../setupGate/useInvoiceSetup';

/**
 * The business's row as it is now: tax and ways to pay may have changed on another phone. An invoice gets it only
 * through the setup gate. Calls `onClose` when there is none to be had.
 */
export function useFreshProfile(visible: boolean, isQuote: boolean, onClose: () => void) {
  const gate = useInvoiceSetup();
  const [profile, setProfile] = useState<Row<'profiles'> | null>(null);

  const load = useEffectEvent(async () => {
    if (!isQuote) return gate.ensureReady();
    const businessId = getCachedBusinessId();
    return businessId ? fetchBusinessProfile(businessId).catch(() => null) : null;
  });
  const take = useEffectEvent((row: Row<'profiles'> | null) => {
    if (!row) return onClose();
    noteOnlinePaymentsFrom(row);
    setProfile(row);
  });

  const { cancel } = gate;
  useEffect(() => {
    if (!visible) return;
    let isShown = true;
    void load().then((row) => isShown && take(row));
    return () => {
      isShown = false;
      cancel();
    };
  }, [visible, cancel]);

  return { profile, setProfile, isOwner: gate.isOwner, setupPanel: gate.content };
}
