import { useState } from 'react';

/** Counts what a screen does at the moment: one action can end while another one still runs. */
export function useRunningActions() {
  const [running, setRunning] = useState(0);
  async function run<T>(action: () => Promise<T>): Promise<T> {
    setRunning((count) => count + 1);
    try {
      return await action();
    } finally {
      setRunning((count) => count - 1);
    }
  }
  return { isBusy: running > 0, run };
}

export type RunningActions = ReturnType<typeof useRunningActions>;
