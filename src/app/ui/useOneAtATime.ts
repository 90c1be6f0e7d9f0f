import { useRef, useState } from 'react';
import { useStableCallback } from './useStableCallback';

/** A second tap while the action runs does nothing, also when it comes before the next render. */
export function useOneAtATime<Args extends unknown[]>(action: (...args: Args) => Promise<unknown>) {
  const isRunning = useRef(false);
  return useStableCallback(async (...args: Args): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    try {
      await action(...args);
    } finally {
      isRunning.current = false;
    }
  });
}

/** Runs a task unless another is running, and tells the view whether one is. */
export function useBusy() {
  const [isBusy, setIsBusy] = useState(false);
  const whileBusy = useOneAtATime(async (task: () => Promise<unknown>) => {
    setIsBusy(true);
    try {
      await task();
    } finally {
      setIsBusy(false);
    }
  });
  return [isBusy, whileBusy] as const;
}
