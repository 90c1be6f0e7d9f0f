import { confirmDialog } from '@/core/dialogs';
import { embeddedRow } from '@/core/embedded';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { MONEY_COMMITTED_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { keepsStop } from '@/jobs/workEnd';
import { NotSentError, updateJobsOnline } from '@/jobs/writes/writeOnline';
import { pulseSelection } from '@/platform/haptics';
import { withoutRow, appendRow } from './rows';
import type { Closure, ClosureJob } from './types';

const WRITE_MS = 8000;

/** Makes a finished job pending again, unless it was billed or paid. */
export async function undoCompletion(closure: Closure, job: ClosureJob): Promise<void> {
  const { setNotice, setUninvoicedJobs } = closure;
  setNotice(null);
  logger.logEvent('job_undone_closure', { jobId: job.id });
  const name = embeddedRow(job.clients)?.name || t('dayClosure.thisJobInline');
  const isSure = await confirmDialog({
    title: t('dayClosure.undoCompletionTitle'),
    message: t('dayClosure.undoCompletionBody', { name }),
    confirmText: t('common.undo'),
  });
  if (!isSure) return;

  setUninvoicedJobs(withoutRow(job.id));
  pulseSelection();
  const refusal = await reopen(job);
  if (!refusal) return;
  setUninvoicedJobs(appendRow(job));
  setNotice(refusal);
}

/** Returns why it failed, in words for the user. */
async function reopen(job: ClosureJob): Promise<string | null> {
  const patch = {
    status: 'pending',
    ...(!keepsStop(job) && { completed_at: null }),
    skip_reason: null,
    payment_status: 'unpaid',
    paid_at: null,
  } as const;
  try {
    const reopened = await updateJobsOnline(
      [job.id],
      patch,
      (update) =>
        update
          .eq('user_id', getCachedBusinessId() ?? '')
          .is('invoice_id', null)
          .notIn('payment_status', ['invoiced', ...MONEY_COMMITTED_STATES]),
      WRITE_MS,
    );
    return reopened.length ? null : t('dayClosure.undoAlreadyPaid');
  } catch (failure) {
    return t(failure instanceof NotSentError ? 'common.connectionRetry' : 'dayClosure.undoJobFailed');
  }
}
