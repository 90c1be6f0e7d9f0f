import { useEffect, useState } from 'react';
import { logger } from '@/core/logging/logger';
import { type ConnectInstanceState, loadConnect, type UnavailableReason } from './loadConnect';

/** Loads the processor's views each time that the sheet opens. `openEvent` is logged when they are ready. */
export function useConnectInstance(
  visible: boolean,
  openEvent: 'stripe_embedded_open' | 'stripe_payments_open',
) {
  const [outcome, setOutcome] = useState<ConnectInstanceState | null>(null);
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    if (!visible) return;
    let isWanted = true;
    void loadConnect().then((loaded) => {
      if (!isWanted) return;
      if (loaded.kind === 'ready') logger.logEvent(openEvent, { platform: loaded.platform });
      setOutcome(loaded);
    });
    return () => {
      isWanted = false;
      setOutcome(null);
    };
  }, [visible, attempt, openEvent]);

  const state: ConnectInstanceState = visible ? (outcome ?? { kind: 'loading' }) : { kind: 'idle' };
  return {
    state,
    initialise: () => setAttempt((count) => count + 1),
    /** Call when a view reports a failure. A late report about an earlier instance is ignored. */
    fail: (reason: UnavailableReason) =>
      setOutcome((current) => (current === state ? { kind: 'error', reason } : current)),
  };
}
