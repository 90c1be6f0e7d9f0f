import { deleteNote } from '@/booking/notes/journal';
import { tellIfAutopayPaused } from '@/clients/saving/pauseNotice';
import { registerReplaySteps } from '@/core/offline/steps';
import { clientNamesOfCached } from '@/jobs/cachedJobs';
import { remapQueuedPhotoJobId, retryPendingPhotos } from '@/jobs/photos/retryQueue';
import { drainPendingReanchors, finishPendingReanchors, queueReanchor } from '@/jobs/series/reanchor';

/** Registers the features' steps for the replay of offline changes. Call it before the first replay. */
export const connectReplay = (): void =>
  registerReplaySteps({
    queueReanchor,
    drainPendingReanchors,
    finishPendingReanchors,
    retryPendingPhotos,
    remapQueuedPhotoJobId,
    deleteNote,
    clientNamesOfCached,
    tellIfAutopayPaused,
  });
