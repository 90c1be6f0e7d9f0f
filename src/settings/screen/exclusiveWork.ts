import { useSyncExternalStore } from 'react';
import { createStore } from '@/core/store';

/** An upload and a restart never run together: a restart would cut the upload short. */
interface ExclusiveWork {
  isUploadingLogo: boolean;
  /** The app is restarting for an update. */
  isRestarting: boolean;
}

const work = createStore<ExclusiveWork>({ isUploadingLogo: false, isRestarting: false });

export const getExclusiveWork = work.get;
export const noteExclusiveWork = work.set;
export const useExclusiveWork = (): ExclusiveWork => useSyncExternalStore(work.subscribe, work.get);
