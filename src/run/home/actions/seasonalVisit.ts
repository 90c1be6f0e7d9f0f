import { toast, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { isOfflineFailure, messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import type { ShownJob } from '@/jobs/cachedJobs';
import { completeSeasonalVisit, seasonalCompletionFailureCopy } from '@/jobs/visitWrites';
import { doneChange } from '@/jobs/doneChange';
import { patchCachedJobs } from '@/jobs/writes/phoneCopy';
import { skipSeasonalVisitOnline } from '@/jobs/series/billingSeason';
import type { DayStore } from '../day/dayStore';
import type { Run, SeasonalReply, ShownPatch } from './types';

// Only the backend counts a season's visits, so the home screen completes and skips them only online.

/** Returns undefined if it failed, after telling the user. */
export async function completeSeasonal(store: DayStore, job: ShownJob): Promise<SeasonalReply | undefined> {
  try {
    return await completeSeasonalOnline(store, job.id, doneChange(job).patch.completed_at);
  } catch (failure) {
    toastError(seasonalCompletionFailureCopy(failure));
    return undefined;
  }
}

export function completeSeasonalOnline(
  store: Run['store'],
  id: string,
  completed_at: string,
): Promise<SeasonalReply> {
  const done = { status: 'completed', payment_status: 'prepaid', completed_at } as const;
  return writeOnline(store, id, done, () => completeSeasonalVisit(id, getCachedBusinessId(), completed_at));
}

export async function skipSeasonal(store: DayStore, visit: ShownJob, reason: string): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) return toastError(t('common.dbErrSessionNeedsRefresh'));
  const skipped = { status: 'skipped', skip_reason: reason } as const;
  try {
    await writeOnline(store, visit.id, skipped, () => skipSeasonalVisitOnline(visit, businessId, reason));
    toast(t('seasonals.visitSkippedToast'));
  } catch (failure) {
    toastError((!isOfflineFailure(failure) && messageOf(failure)) || t('common.connectionRetry'));
  }
}

async function writeOnline<Reply>(
  store: Run['store'],
  id: string,
  result: ShownPatch,
  write: () => Promise<Reply>,
): Promise<Reply> {
  const reply = await write();
  store.showChange(new Map([[id, result]])).settle();
  // `write` usually updates the phone's copy too. This line does so if `write` couldn't read the job again.
  await patchCachedJobs([{ id, ...result }]);
  return reply;
}
