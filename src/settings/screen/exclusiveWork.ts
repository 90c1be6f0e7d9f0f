import { useSyncExternalStore } from 'react';

/** Neither begins while the other runs: a restart would cut the upload short. */
interface ExclusiveWork {
  isUploadingLogo: boolean;
  /** The app restarts into an update. */
  isRestarting: boolean;
}

let work: ExclusiveWork = { isUploadingLogo: false, isRestarting: false };
const listeners = new Set<() => void>();

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const getExclusiveWork = (): ExclusiveWork => work;
export const useExclusiveWork = (): ExclusiveWork => useSyncExternalStore(subscribe, getExclusiveWork);

export function noteExclusiveWork(change: Partial<ExclusiveWork>): void {
  work = { ...work, ...change };
  for (const listener of listeners) listener();
}
