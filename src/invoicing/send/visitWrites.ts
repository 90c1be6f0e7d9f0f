import { getBusinessToday } from '@/core/businessDay';
import { logger } from '@/core/logging/logger';
import type { Row } from '@/core/database';
import { messageOf } from '@/core/net';
import { isOneOf, SETTLED_STATES } from '@/core/states';
import { isAhead } from '@/jobs/ahead';
import { doneChange } from '@/jobs/doneChange';
import type { JobUpdate } from '@/jobs/job';
import { wasSkipped } from '@/jobs/status';
import type { AddConditions } from '@/jobs/writes/writeData';
import { writeJob } from '@/jobs/writes/writeJob';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';
import type { BilledJob } from '../types';
import { fetchInvoiceOfVisit, STEP_MS } from './sendData';

// What saving and sending an invoice changes in the visits that it bills.

type VisitState = Pick<
  Row<'jobs'>,
  'status' | 'payment_status' | 'scheduled_date' | 'started_at' | 'completed_at' | 'updated_at'
>;

const unsettled: AddConditions = (update) => update.notIn('payment_status', SETTLED_STATES);

/** Links a visit to its invoice and saves the billed work, unless the visit is paid or has another valid invoice. */
export async function linkVisit(
  jobId: string,
  invoiceId: string,
  work: JobUpdate,
): Promise<'done' | 'billed_elsewhere'> {
  async function linkInPlaceOf(formerId: string): Promise<boolean> {
    const narrow: AddConditions = (update) =>
      unsettled(update).or(`invoice_id.is.null,invoice_id.eq.${formerId}`);
    return (await updateJobsOnline([jobId], { ...work, invoice_id: invoiceId }, narrow, STEP_MS)).length > 0;
  }

  if (await linkInPlaceOf(invoiceId)) return 'done';
  let invoice = await fetchInvoiceOfVisit(jobId);
  if (invoice?.status === 'void') {
    if (await linkInPlaceOf(invoice.id)) return 'done';
    invoice = await fetchInvoiceOfVisit(jobId);
  }
  return invoice && invoice.id !== invoiceId && invoice.status !== 'void' ? 'billed_elsewhere' : 'done';
}

/**
 * Updates a visit once its invoice is marked as sent. Saves `payment` as its payment status, and marks the visit as
 * done. A visit that is still to come, or was invoiced before, isn't marked as done.
 *
 * Never throws: changes that can't be sent are queued. A queued change can't check the visit's state. So this function
 * checks it in `seen`, the visit as the backend last returned it.
 */
export async function closeVisit(
  job: BilledJob,
  seen: VisitState | undefined,
  payment: 'invoiced' | 'processing' | null,
): Promise<void> {
  async function write(step: string, patch: JobUpdate, onlyIf?: AddConditions) {
    const logFailure = (reason: string) =>
      logger.logEvent('invoice_finalize_job_write_failed', {
        step,
        jobId: job.id,
        reason: reason.slice(0, 80),
      });
    const change = { id: job.id, patch, known: seen?.updated_at };
    try {
      const written = await writeJob(change, { onlyIf, keepsAnyFailure: true });
      if (written === 'queued') logFailure('queued');
      if (written === 'refused' && patch.status) {
        // Unlike a tap on Done, sending an invoice also completes a skipped visit.
        await updateJobsOnline([job.id], patch, (update) => update.neq('status', 'completed'), STEP_MS);
      }
    } catch (failure) {
      logFailure(messageOf(failure));
    }
  }

  if (payment && seen && !isOneOf(SETTLED_STATES, seen.payment_status)) {
    const since = payment === 'processing' && { payment_processing_at: new Date().toISOString() };
    await write(`payment_${payment}`, { payment_status: payment, ...since }, unsettled);
  }
  if (seen?.status === 'completed') return;
  // Sending an invoice again doesn't complete a visit that was invoiced before it was done.
  if (seen?.payment_status === 'invoiced' || isAhead({ ...job, ...seen }, getBusinessToday())) {
    if (seen && wasSkipped(seen)) await write('reopened', { status: 'pending', skip_reason: null });
  } else {
    const timerStop = seen?.status === 'pending' ? seen.completed_at : null;
    await write('mark_completed', doneChange({ ...job, completed_at: timerStop }).patch);
  }
}
