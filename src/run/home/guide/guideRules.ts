import type { FirstJobProgress } from '@/app/firstRun/firstRun';
import { isOneOf, SETTLED_STATES } from '@/core/states';
import type { HomeJob } from '../types';

type Booked = Pick<HomeJob, 'id' | 'clientId' | 'scheduled_date'>;

/** The job that the guide follows. If its id isn't known, the only job that fits the booking's day and client. */
export function guideJobAmong<Job extends Booked>(
  jobs: readonly Job[],
  progress: FirstJobProgress,
): Job | undefined {
  const { jobId, date, clientId } = progress;
  if (jobId) return jobs.find(({ id }) => id === jobId);
  const fitting = jobs.filter(
    (job) => job.scheduled_date === date && (!clientId || job.clientId === clientId),
  );
  return fitting.length === 1 ? fitting[0] : undefined;
}

/**
 * Whether the guide still waits for the invoice to be sent. The owner may send it from the job's card before the guide
 * asks for that, so "booked" and "review" count too.
 */
export const guideAwaitsInvoice = ({ stage }: FirstJobProgress): boolean =>
  stage === 'booked' || stage === 'review' || stage === 'send';

export const isInvoiceOut = ({ invoice_id, payment_status }: HomeJob): boolean =>
  !!invoice_id && ['invoiced', 'processing', 'paid'].includes(payment_status ?? '');

/** Whether the job was paid without an invoice, as in cash or ahead. */
export const isPaidUnbilled = ({ invoice_id, payment_status }: HomeJob): boolean =>
  !invoice_id && isOneOf(SETTLED_STATES, payment_status);
