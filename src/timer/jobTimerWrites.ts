type Listener = (businessId: string) => void;

const listeners = new Set<Listener>();

/** For screens that show jobs whose timer may be started or stopped elsewhere. */
export function subscribeJobTimerWrites(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notifyJobTimerWrite(businessId: string): void {
  for (const listener of listeners) {
    try {
      listener(businessId);
    } catch {
      // The others must still hear of it.
    }
  }
}
