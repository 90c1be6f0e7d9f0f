import { useEffect, useEffectEvent } from 'react';
import { resumeEvents, type Wake } from '@/core/session';

const RECENT_WAKE_MS = 30_000;
const SETTLE_MS = 2000;

/**
 * Reloads each time the app wakes. With `refetchIfStale`, the wake events of the app's start don't load a second time
 * (see `trackFreshness`).
 */
export function useRefetchOnAppWake(refetch: () => unknown, refetchIfStale = refetch): void {
  const onWake = useEffectEvent((wake: Wake) => (wake === 'routine' ? refetchIfStale() : refetch()));

  useEffect(() => {
    const mountedAt = Date.now();
    const listener = (wake: Wake) => onWake(wake);
    resumeEvents.subscribe(listener);
    // A screen that appears just after a wake has missed it, and may have read before the session was fresh.
    const catchUp = setTimeout(() => {
      if (resumeEvents.getLastEmitTime() > mountedAt - RECENT_WAKE_MS) onWake('routine');
    }, SETTLE_MS);
    return () => {
      clearTimeout(catchUp);
      resumeEvents.unsubscribe(listener);
    };
  }, []);
}
