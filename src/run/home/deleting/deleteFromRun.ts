/*
 * Deletes one job in steps whose order matters. A billed season comes first, as its visit may be
 * skipped, or the season ended, instead of deleting; then the user confirms, and then the job is
 * archived and the day loaded again. False covers a cancelled question, a rule that keeps the job
 * and a failure, which ends in a toast.
 */
import { alertDialog, toast, toastError } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import {
  confirmJobDelete,
  deleteJobSoft,
  otherLineageMessage,
  deleteConditions,
} from '@/jobs/series/deleteJob';
import type { JobDeleteResult } from '@/jobs/types';
import { alertPlanAnchor, anchorsActivePlan, offerSkipOrEndSeason } from '@/jobs/series/billingSeason';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';

type ListedJob = Partial<HomeJob> & { id: string };

/** Deletes a job after asking, unless its season is still billed. Returns whether it did. */
export async function deleteFromRun(scope: HomeScope, job: ListedJob): Promise<boolean> {
  scope.setNotice(null);
  const businessId = getCachedBusinessId();
  if (!businessId) {
    toastError(t('home.noUserFound'));
    return false;
  }
  try {
    if (await checkKeptBySeason(scope, job, businessId)) return false;
    const choice = await confirmJobDelete({ recurring: await checkRecurring(job.id, businessId) });
    // The `await` keeps a failure of `archive` inside this `try`. Without it the rejection would
    // reach the caller and no toast would be shown.
    return choice !== 'cancel' && (await archive(scope, job, choice === 'all_future'));
  } catch (failure) {
    toastError(humanizeDbError(failure));
    return false;
  }
}

/**
 * True stops the delete. With no choice made about a season, the job may still be the anchor of an
 * active plan, which is refused with an alert. A cancelled question changed nothing, so it needs
 * no reload.
 */
async function checkKeptBySeason({ data }: HomeScope, job: ListedJob, businessId: string): Promise<boolean> {
  const choice = await offerSkipOrEndSeason(job, businessId, job.clientName);
  if (!choice) {
    const isAnchor = await anchorsActivePlan(job.id);
    if (isAnchor) alertPlanAnchor();
    return isAnchor;
  }
  if (choice.outcome !== 'cancelled') await data.fetchRemoteData();
  return true;
}

/**
 * Reads the backend's row, as the listed job may be no more than an id. A missing row counts as
 * not recurring.
 */
async function checkRecurring(jobId: string, businessId: string): Promise<boolean> {
  const read = getClient()
    .from('jobs')
    .select('frequency, client_id, scheduled_date, status')
    .eq('id', jobId)
    .eq('user_id', businessId);
  const job = await dataOf(read.maybeSingle());
  return job?.status === 'pending' && !!job.frequency && !!job.client_id && !!job.scheduled_date;
}

async function archive({ data, toasts, setNotice }: HomeScope, job: ListedJob, sweepFuture: boolean) {
  const result = await deleteJobSoft({ jobId: job.id, sweepFuture, seen: deleteConditions(job) });
  if (result.blockedByPayment) {
    setNotice(`${t('home.alreadyPaidCannotDeleteTitle')} — ${t('jobCard.paidJobBlocked')}`);
    return false;
  }
  if (result.archived) {
    await tellWhatStayed(result);
    // If the later visits were to go but that part failed, the toast speaks of the one job only.
    const isAllGone = sweepFuture && !result.sweepFailed;
    toasts.showToast(t(isAllGone ? 'home.jobAndFutureVisitsDeleted' : 'home.jobDeletedToast'));
  } else {
    toastError(t('phase3.bookingChanged'));
  }
  await data.fetchRemoteData();
  return result.archived;
}

async function tellWhatStayed(result: JobDeleteResult): Promise<void> {
  if (result.sweepFailed) {
    await alertDialog({ title: t('home.futureVisitsKeptTitle'), message: t('jobCard.sweepFailed') });
  } else if (result.isInvoiceKept) {
    await alertDialog({ title: t('home.invoiceStillLiveTitle'), message: t('jobCard.invoiceKept') });
  } else if (result.otherLineageRemaining > 0) {
    toast(otherLineageMessage(result.otherLineageRemaining));
  }
}
