import { toast, toastError } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { canWait } from '@/core/offline/canWait';
import { type Author, queueSeasonalCompletion } from '@/core/offline/writers';
import { t } from '@/i18n/messages';
import type { ShownJob } from '@/jobs/cachedJobs';
import { workEndedAt } from '@/jobs/workEnd';
import { signedInAuthor } from '@/jobs/writes/member';
import { completeSeasonalOnline } from '@/run/home/actions/seasonalVisit';
import type { Run } from '@/run/home/actions/types';
import { ownedOrHelping } from '@/jobs/ownedOrHelping';
import type { CrewActionInputs, CrewStore } from '../run/crewStore';

export interface CrewRun extends Run {
  store: CrewStore;
}

export const crewRunOf = ({ store, reload }: Pick<CrewActionInputs, 'store' | 'reload'>): CrewRun => ({
  store,
  reload,
  onlyIf: (update) => update.or(ownedOrHelping(getCachedUserId() ?? '')),
  completeSeasonal: (job) => completeSeasonal(store, job, 'auto-close'),
});

/**
 * Returns whether the visit is done now. Without a network, the completion is queued, and the visit stays open on the
 * screen until it is sent.
 */
export async function completeSeasonal(
  store: CrewStore,
  job: ShownJob,
  cause: 'Done' | 'auto-close',
): Promise<boolean> {
  const doneAt = workEndedAt(job);
  const author = signedInAuthor();
  try {
    await completeSeasonalOnline(store, job.id, doneAt);
    return true;
  } catch (failure) {
    console.warn(`[Seasonal] Crew ${cause} was not saved:`, failure);
    const isKept = canWait(failure) && (await isQueued(job.id, doneAt, author));
    if (isKept) toast(t('seasonals.completeQueued'));
    else toastError(t('seasonals.completeOnlineRequired'));
    return false;
  }
}

const isQueued = (id: string, doneAt: string, author: Author): Promise<boolean> =>
  queueSeasonalCompletion(id, doneAt, author).then(
    () => true,
    () => false,
  );
