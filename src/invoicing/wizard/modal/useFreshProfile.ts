import { useEffect, useEffectEvent, useState } from 'react';
import type { Row } from '@/core/database';
import { noteOnlinePaymentsFrom } from '@/core/identity';
import { useInvoiceSetup } from '../../setupGate/useInvoiceSetup';

/**
 * Reads the business's row anew, as its tax or ways to pay may have changed on another phone. Asks for missing tax
 * details first, even for a quote. Calls `onClose` if the user cancels that.
 */
export function useFreshProfile(visible: boolean, onClose: () => void) {
  const gate = useInvoiceSetup();
  const [profile, setProfile] = useState<Row<'profiles'> | null>(null);

  const take = useEffectEvent((row: Row<'profiles'> | null) => {
    if (!row) return onClose();
    noteOnlinePaymentsFrom(row);
    setProfile(row);
  });

  const { ensureReady, cancel } = gate;
  useEffect(() => {
    if (!visible) return;
    let isShown = true;
    void ensureReady().then((row) => isShown && take(row));
    return () => {
      isShown = false;
      cancel();
    };
  }, [visible, ensureReady, cancel]);

  return { profile, setProfile, isOwner: gate.isOwner, setupPanel: gate.content };
}
