import type { Row } from '@/core/database';
import { isOneOf } from '@/core/states';
import type { JobRow } from './job';

// Which finished work still needs an invoice, and which is owed without one. A season is billed monthly, and a visit for
// a quote never. The database decides the same by `private.is_to_invoice` and the view `owed`.

type DoneJob = Pick<JobRow, 'status' | 'price' | 'payment_status' | 'invoice_id' | 'bill_to_invoice_id'>;
type Visit = DoneJob & Pick<JobRow, 'seasonal_plan_id' | 'quote_visit_id'>;

/** Done, worth something, and neither billed nor settled. */
export const isUnbilled = (job: DoneJob, hasInvoice: boolean): boolean =>
  isPricedWork(job) && !hasInvoice && !isMarkedOwed(job) && isOneOf(OPEN, job.payment_status || 'unpaid');

/** A draft that never went out, or an invoice whose sending broke off before its work was marked. */
export const isStillToSend = (
  invoice: Pick<Row<'invoices'>, 'type' | 'status' | 'last_sent_at'>,
  { payment_status }: Pick<JobRow, 'payment_status'>,
): boolean =>
  invoice.type === 'invoice' &&
  !invoice.last_sent_at &&
  (invoice.status === 'draft' || (invoice.status === 'sent' && payment_status === 'unpaid'));

/** Whether its client is still to be sent an invoice. One that is still to be sent doesn't count as had. */
export const isToInvoice = (job: Visit, hasInvoice: boolean): boolean =>
  isUnbilled(job, hasInvoice) && isBilledAlone(job);

/** The owner has asked for the money in another way. */
export const isOwedByHand = (job: Visit): boolean =>
  isPricedWork(job) && isMarkedOwed(job) && isBilledAlone(job);

const OPEN = ['unpaid', 'invoiced', 'failed'] as const;

const isPricedWork = ({ status, price, bill_to_invoice_id }: DoneJob): boolean =>
  status === 'completed' && Number(price) > 0 && !bill_to_invoice_id;

const isMarkedOwed = ({ payment_status, invoice_id }: DoneJob): boolean =>
  payment_status === 'invoiced' && !invoice_id;

const isBilledAlone = (job: Visit): boolean => !job.seasonal_plan_id && !job.quote_visit_id;
