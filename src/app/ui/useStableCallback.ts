import { useCallback, useLayoutEffect, useRef } from 'react';

/**
 * One function for the view's whole life. It calls the callback of the last render, so don't call it during a render.
 */
export function useStableCallback<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const latest = useRef(callback);
  useLayoutEffect(() => {
    latest.current = callback;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
