import { chooseDialog, confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { isMoneyCommitted, type Job } from '../job';
import type { RecurringDateScope } from '../types';

type Visit = Pick<Job, 'status' | 'invoice_id' | 'payment_status' | 'seasonal_plan_id'>;

export const hasInvoiceOrPayment = (job: Visit): boolean =>
  !!job.invoice_id || isMoneyCommitted(job.payment_status);

/** Only an open visit that isn't billed can be moved with its series. `reopens`: the move also undoes a skip. */
export const canMoveSeries = (job: Visit, reopens = false): boolean =>
  !hasInvoiceOrPayment(job) && (job.status === 'pending' || (job.status === 'skipped' && reopens));

/** Asks which visits of a series go to the new day. Moving the later ones too is offered only where it can be done. */
export async function askMoveScope(job: Visit, reopens = false): Promise<RecurringDateScope> {
  if (canMoveSeries(job, reopens)) return promptRecurringDateScope({ seasonal: !!job.seasonal_plan_id });
  const agrees = await confirmDialog({
    title: t('phase3.singleVisitOnlyTitle'),
    message: t('phase3.singleVisitOnlyBody'),
    confirmText: t('quickAdd.justThisOne'),
  });
  return agrees ? 'this_one' : 'cancel';
}

export async function promptRecurringDateScope({ seasonal = false } = {}): Promise<RecurringDateScope> {
  const chosen = await chooseDialog({
    title: t(seasonal ? 'quickAdd.seasonalRescheduleTitle' : 'quickAdd.recurringSeriesPrompt'),
    items: [
      { label: t(seasonal ? 'quickAdd.seasonalThisOne' : 'quickAdd.justThisOne') },
      { label: t(seasonal ? 'quickAdd.seasonalOngoing' : 'quickAdd.allFollowing'), destructive: true },
    ],
  });
  return (['this_one', 'all_following'] as const)[chosen ?? -1] ?? 'cancel';
}
