import { useEffect, useEffectEvent } from 'react';
import { resumeEvents, type Wake } from '@/core/session';

const RECENT_WAKE_MS = 30_000;
const SETTLE_MS = 2000;

/**
 * Loads anew each time the app wakes. A screen that is there at the start passes `refetchIfStale` as well, so that
 * its first load can serve the wakes of the start itself (see `trackFreshness`).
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
