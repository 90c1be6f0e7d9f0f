import { confirmDialog, longToast, toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { optimiseLockNotice } from '@/scheduling/locks/jobLocks';
import type { OptimizeRouteResult } from '@/scheduling/optimiser/types';
import type { HomeJob } from '../types';

export const jobLabel = (job?: { clientName?: string | null; service_type?: string | null }): string =>
  job?.clientName || job?.service_type || t('term.job');

interface Afterwards {
  reload: () => Promise<void>;
  openSettings: () => void;
}

/** Shows the user what the optimiser did with the day's jobs, or why it did nothing. */
export async function reportOptimised(
  result: OptimizeRouteResult,
  jobs: readonly HomeJob[],
  { reload, openSettings }: Afterwards,
): Promise<void> {
  const notice = optimiseLockNotice(result, (id) => jobLabel(jobs.find((job) => job.id === id)));
  if (result.ok) {
    if (!result.changed) longToast(notice.text || t('runHeader.optimizeAlreadyBest'));
    else if (notice.text) longToast(notice.text, notice.isError ? 'error' : 'info');
    else if (result.roadTimes) longToast(t('runHeader.optimizeRoadTimes'));
    return reload();
  }

  switch (result.reason) {
    case 'road_times_unavailable':
      return longToast(t('runHeader.optimizeRoadTimesUnavailable'));
    case 'road_times_capped':
      return longToast(t('runHeader.optimizeRoadTimesCapped'));
    case 'lock_too_tight':
    case 'helper_lock':
    case 'shared_lock':
      return longToast(notice.text, 'error');
    case 'locks_changed':
      longToast(t('lockJobs.locksChanged'));
      return reload();
    case 'no_home':
      if (await askToSetHome()) openSettings();
      return;
    case 'no_jobs':
      // The pending jobs are locked or under way, and can't move.
      return jobs.some(({ status }) => status === 'pending')
        ? longToast(t('runHeader.optimizeAlreadyBest'))
        : toastError(t('runHeader.optimizeNoJobs'));
    case 'no_user':
    case 'fetch_error':
    case 'rpc_error':
    case undefined:
      return toastError(t('runHeader.optimizeFailed'));
  }
}

const askToSetHome = () =>
  confirmDialog({
    title: t('runHeader.optimize'),
    message: t('runHeader.optimizeNoHomeBody'),
    confirmText: t('runHeader.goToSettings'),
    cancelText: t('runHeader.notNow'),
  });
