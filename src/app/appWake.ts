import { useEffect, useEffectEvent } from 'react';
import { resumeEvents, type Wake } from '@/core/session';

const RECENT_WAKE_MS = 30_000;
const SETTLE_MS = 2000;

/**
 * Calls `refetch` when the app, the network or the session comes back. On other occasions, such as the app's start,
 * calls `refetchIfStale`, which may keep data that is still fresh: see `trackFreshness`.
 */
export function useRefetchOnAppWake(refetch: () => unknown, refetchIfStale = refetch): void {
  const onWake = useEffectEvent((wake: Wake) => (wake === 'routine' ? refetchIfStale() : refetch()));

  useEffect(() => {
    const mountedAt = Date.now();
    const listener = (wake: Wake) => onWake(wake);
    resumeEvents.subscribe(listener);
    // A screen that opens just after a wake has missed it, and may have loaded with an expired session.
    const catchUp = setTimeout(() => {
      if (resumeEvents.getLastEmitTime() > mountedAt - RECENT_WAKE_MS) onWake('routine');
    }, SETTLE_MS);
    return () => {
      clearTimeout(catchUp);
      resumeEvents.unsubscribe(listener);
    };
  }, []);
}
