import { useSyncExternalStore } from 'react';
import { onAppStateChange } from '@/platform/appState';

const MINUTE_MS = 60_000;

/** The day that `read` returns. Calls `read` again each minute, and when the app comes to the front. */
export const useCurrentDay = (read: () => string): string => useSyncExternalStore(followMinutes, read);

/**
 * Calls the listener each minute, and when the app comes to the front: on Android, the interval stands still while the
 * phone sleeps.
 */
export function followMinutes(listener: () => void): () => void {
  const stop = onAppStateChange(listener);
  const ticking = setInterval(listener, MINUTE_MS);
  return () => {
    stop();
    clearInterval(ticking);
  };
}
