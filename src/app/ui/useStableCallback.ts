import { useCallback, useLayoutEffect, useRef } from 'react';

/** One function for the view's whole life, which does what the last drawing's does. Not for use while drawing. */
export function useStableCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const latest = useRef(callback);
  useLayoutEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
