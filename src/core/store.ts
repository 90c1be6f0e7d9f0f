/** The listeners for one kind of event. A listener that is added twice is called once. */
export function createListeners<News extends unknown[] = []>() {
  const listeners = new Set<(...news: News) => void>();

  const subscribe = (listener: (...news: News) => void): (() => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  const notify = (...news: News): void => {
    for (const listener of listeners) {
      try {
        listener(...news);
      } catch (error) {
        // The other listeners must still be called.
        console.error('A listener failed', error);
      }
    }
  };
  return { subscribe, notify };
}

/**
 * State outside of React, so that actions can read it again after each `await`. Components follow it with
 * `useSyncExternalStore`.
 */
export function createStore<State extends object>(initial: State) {
  let state = initial;
  const { subscribe, notify } = createListeners();
  return {
    get: () => state,
    set: (change: Partial<State>): void => {
      state = { ...state, ...change };
      notify();
    },
    subscribe,
  };
}
