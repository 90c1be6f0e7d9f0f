import { useSyncExternalStore } from 'react';
import { createStore } from '@/core/store';

/** Neither begins while the other runs: a restart would cut the upload short. */
interface ExclusiveWork {
  isUploadingLogo: boolean;
  /** The app restarts into an update. */
  isRestarting: boolean;
}

const work = createStore<ExclusiveWork>({ isUploadingLogo: false, isRestarting: false });

export const getExclusiveWork = work.get;
export const noteExclusiveWork = work.set;
export const useExclusiveWork = (): ExclusiveWork => useSyncExternalStore(work.subscribe, work.get);
