import { toastError } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { alertPlanAnchor, anchorsActivePlan, offerSkipOrEndSeason } from '../series/billingSeason';
import { confirmJobDelete, deleteJobSoft, deletionWarning, deleteConditions } from '../series/deleteJob';
import { clientIdOf, clientNameOf, type JobToEdit, frequencyOf } from './edit';

/**
 * Asks, and then deletes a job. While a season is billed, its visit is skipped instead, or the season ends. Returns
 * whether one of these was done. The user has been told of any failure.
 */
export async function deleteVisit(job: JobToEdit, onDeleting: () => void): Promise<boolean> {
  const businessId = getCachedBusinessId();
  if (!businessId) {
    toastError(t('common.notAuthenticated'));
    return false;
  }
  const choice = await offerSkipOrEndSeason(job, businessId, clientNameOf(job));
  if (choice) return choice.outcome === 'skipped' || choice.outcome === 'ended';
  if (await anchorsActivePlan(job.id)) {
    alertPlanAnchor();
    return false;
  }
  const isPending = job.status === 'pending';
  const recurring = isPending && !!frequencyOf(job) && !!clientIdOf(job) && !!job.scheduled_date;
  const scope = await confirmJobDelete({ recurring });
  if (scope === 'cancel') return false;

  onDeleting();
  try {
    const result = await deleteJobSoft({
      jobId: job.id,
      sweepFuture: scope === 'all_future',
      seen: deleteConditions(job),
    });
    if (!result.archived) {
      toastError(t(result.blockedByPayment ? 'jobCard.paidJobBlocked' : 'phase3.bookingChanged'));
      return false;
    }
    const left = deletionWarning(result);
    if (left) toastError(left.message);
    return true;
  } catch (failure) {
    toastError(humanizeDbError(failure, t('alerts.couldNotDeleteJob')));
    return false;
  }
}
