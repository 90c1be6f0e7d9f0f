import { isOneOf, type PaymentStatus, type ShownStatus, UNBILLED_STATES } from '@/core/states';
import type { CardAction, CardStatus } from './cardStatus';

interface ActionJob {
  status?: ShownStatus | null;
  payment_status?: PaymentStatus | null;
  seasonal_plan_id?: string | null;
  invoice_id?: string | null;
  bill_to_invoice_id?: string | null;
  quote_visit_id?: string | null;
  has_prepaid?: boolean;
}

/** A visit that was rained out (`washed_out`) counts as open here. */
export const isClosed = ({ status }: Pick<ActionJob, 'status'>): boolean =>
  status === 'completed' || status === 'skipped';

/** What the main button of a job's card in a run does. */
export function resolveHomeJobAction(job: ActionJob, status: CardStatus, crew: boolean): CardAction | null {
  if (crew) return isClosed(job) ? 'restore' : 'done';
  if (isUncountedSeasonalVisit(job)) return 'done';
  if (isClosed(job)) return status.primary;
  // The client may have been invoiced, or have paid, before the work is done.
  const isBilled = (job.payment_status || 'unpaid') !== 'unpaid';
  const isNeverInvoiced = job.quote_visit_id || job.seasonal_plan_id || job.has_prepaid;
  return isBilled || isNeverInvoiced ? 'done' : 'done_invoice';
}

/** Done, but not yet counted in its season's plan. */
export const isUncountedSeasonalVisit = (job: ActionJob): boolean =>
  job.status === 'completed' &&
  !!job.seasonal_plan_id &&
  !job.invoice_id &&
  !job.bill_to_invoice_id &&
  isOneOf(UNBILLED_STATES, job.payment_status || 'unpaid');
