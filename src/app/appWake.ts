import { useEffect, useEffectEvent } from 'react';
import { onReplayed } from '@/core/offline/replay';
import { resumeEvents, type Wake } from '@/core/session';

const RECENT_WAKE_MS = 30_000;
const SETTLE_MS = 2000;

/**
 * Calls `refetch` when the app, the network or the session comes back, and when changes that waited on the phone were
 * sent. On other occasions, such as the app's start, calls `refetchIfStale`, which may keep data that is still fresh:
 * see `trackFreshness`. Most screens need only `useScreenLoad`.
 */
export function useRefetchOnAppWake(refetch: () => unknown, refetchIfStale = refetch): void {
  const onWake = useEffectEvent((wake: Wake) => (wake === 'routine' ? refetchIfStale() : refetch()));

  useEffect(() => {
    const mountedAt = Date.now();
    const listener = (wake: Wake) => onWake(wake);
    resumeEvents.subscribe(listener);
    const stopListening = onReplayed(() => onWake('return'));
    // A screen that opens just after a wake has missed it, and may have loaded with an expired session.
    const catchUp = setTimeout(() => {
      if (resumeEvents.getLastEmitTime() > mountedAt - RECENT_WAKE_MS) onWake('routine');
    }, SETTLE_MS);
    return () => {
      clearTimeout(catchUp);
      resumeEvents.unsubscribe(listener);
      stopListening();
    };
  }, []);
}
