/** Those who want to hear of one kind of news. Each listener is held once. */
export function listenersOf<News extends unknown[]>() {
  const listeners = new Set<(...news: News) => void>();

  /** Returns how to stop listening. */
  const subscribe = (listener: (...news: News) => void): (() => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  const notify = (...news: News): void => {
    for (const listener of listeners) {
      try {
        listener(...news);
      } catch {
        // The others must still hear of it.
      }
    }
  };
  return { subscribe, notify };
}
