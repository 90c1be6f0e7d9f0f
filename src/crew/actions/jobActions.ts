import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { isOneOf, type PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import { doneChange } from '@/jobs/doneChange';
import { runsOnAfterUndo } from '@/jobs/workEnd';
import type { AddConditions } from '@/jobs/writes/writeData';
import { skipChange } from '@/jobs/skipChange';
import { changeJob } from '@/run/home/actions/taps';
import type { JobPatch } from '@/run/home/actions/types';
import { announceUpNext } from '@/run/home/upNext/notice';
import { watchUnskippedJob } from '@/timer/autoTimer';
import { onJobDeparture } from '@/timer/jobEndingNotice';
import type { CrewActionInputs } from '../run/crewStore';
import { tellOwner } from '../tellOwner';
import { completeSeasonal, type CrewRun } from './crewRun';

// Changes of one job. They throw only if they can be neither sent nor stored for later.

export function createMarkDone(run: CrewRun, { store, getToday }: CrewActionInputs) {
  const completing = new Set<string>();

  function announce(id: string): void {
    const getJobs = () => store.get().jobs;
    void announceUpNext({ getJobs, completedJobIds: [id], today: getToday(), screen: 'OperatorHome' });
  }

  async function complete(id: string): Promise<void> {
    const job = store.findJob(id);
    if (!job) return;
    if (job.seasonal_plan_id) {
      if (!(await completeSeasonal(store, job, 'Done'))) return;
      announce(id);
      return logger.logEvent('job_completed_via_done', { job_id: id, seasonal: true });
    }
    const write = changeJob(run, doneChange(job));
    announce(id);
    if ((await write) === 'sent') logger.logEvent('job_completed_via_done', { job_id: id });
  }

  return async (id: string): Promise<void> => {
    if (completing.has(id)) return;
    completing.add(id);
    void onJobDeparture(id);
    await complete(id).finally(() => completing.delete(id));
  };
}

const BILLED = ['paid', 'prepaid', 'invoiced', 'processing'] as const satisfies PaymentStatus[];

/** Sets a job back to pending if it was skipped, or if it is finished but not invoiced or paid yet. */
export async function restoreJob(run: CrewRun, id: string): Promise<void> {
  const job = run.store.findJob(id);
  const wasSkipped = job?.status === 'skipped';
  const isBilled = job?.invoice_id || isOneOf(BILLED, job?.payment_status);
  if (isBilled && !wasSkipped) return toastError(t('crew.cantUndoBody'));
  const patch: JobPatch = { status: 'pending', skip_reason: null };
  if (!job?.started_at) Object.assign(patch, { started_at: null, completed_at: null });
  else if (!wasSkipped && runsOnAfterUndo(job, run.store.get().jobs)) patch.completed_at = null;
  // Checks the invoice too, as a job on a draft invoice is still "unpaid".
  const isUnbilled: AddConditions = (update) => update.is('invoice_id', null).notIn('payment_status', BILLED);
  const isStillSkipped: AddConditions = (update) => update.eq('status', 'skipped');
  const written = await changeJob(run, { id, patch }, { onlyIf: wasSkipped ? isStillSkipped : isUnbilled });
  if (wasSkipped && written === 'sent') void watchUnskippedJob();
}

export async function skipJob(run: CrewRun, id: string, reason: string): Promise<void> {
  const job = run.store.findJob(id);
  if (!job) return;
  if ((await changeJob(run, skipChange(job, reason))) !== 'sent') return;
  tellOwner({ titleKey: 'crew.skippedJobNotifTitle', body: `${job.clientName} — ${reason}` });
}
