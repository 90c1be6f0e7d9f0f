import { useEffect, useEffectEvent } from 'react';
import { resumeEvents } from '@/core/session';

const RECENT_WAKE_MS = 30_000;
const SETTLE_MS = 2000;

/** Loads anew each time the app wakes. */
export function useRefetchOnAppWake(refetch: () => unknown): void {
  const onWake = useEffectEvent(() => void refetch());

  useEffect(() => {
    const mountedAt = Date.now();
    const listener = () => onWake();
    resumeEvents.subscribe(listener);
    // A screen that appears just after a wake has missed it, and may have read before the session was fresh.
    const catchUp = setTimeout(() => {
      if (resumeEvents.getLastEmitTime() > mountedAt - RECENT_WAKE_MS) onWake();
    }, SETTLE_MS);
    return () => {
      clearTimeout(catchUp);
      resumeEvents.unsubscribe(listener);
    };
  }, []);
}
