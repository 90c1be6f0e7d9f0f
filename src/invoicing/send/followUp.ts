/*
 * Closes a visit that is billed through another invoice, with one conditional update of its row.
 */
import type { Row } from '@/core/database';
import { SETTLED_OR_SETTLING_STATES } from '@/core/states';
import { workEndedAt } from '@/jobs/workEnd';
import type { Narrow } from '@/jobs/writes/writeData';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';
import { failAs } from './failures';
import { STEP_MS } from './sendData';

/** A follow-up visit whose lines went onto another invoice is done, and needs none of its own. */
export async function settleFollowUpJob(job: Row<'jobs'>): Promise<void> {
  const done = { status: 'completed', completed_at: workEndedAt(job) } as const;
  // A visit that was already completed keeps its own `completed_at`, as the spread then adds
  // nothing.
  const patch = { payment_status: 'no_invoice', price: 0, ...(job.status !== 'completed' && done) } as const;
  // The conditions are part of the update, so a visit that has meanwhile got an invoice keeps its
  // price.
  const unbilled: Narrow = (update) =>
    update.is('invoice_id', null).notIn('payment_status', SETTLED_OR_SETTLING_STATES);
  await updateJobsOnline([job.id], patch, unbilled, STEP_MS).catch(
    failAs('invoiceWizard.failedToSettleExtraVisit'),
  );
}
