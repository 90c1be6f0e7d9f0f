const listeners = new Set<() => void>();

/**
 * Calls the listener when the crew's requests to correct their hours may have changed. Returns the function that ends
 * this.
 */
export function subscribeHoursRequests(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notifyHoursRequests(): void {
  for (const listener of listeners) {
    try {
      listener();
    } catch (error) {
      console.error('Hours request refresh listener failed', error);
    }
  }
}
