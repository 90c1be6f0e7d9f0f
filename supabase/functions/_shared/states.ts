import type { Row } from './database.ts';

export type JobStatus = Row<'jobs'>['status'];
export type PaymentStatus = Row<'jobs'>['payment_status'];
export type InvoiceStatus = Row<'invoices'>['status'];

/** On the phone a job may also be "pending_sync": the backend hasn't confirmed its booking yet. */
export type ShownStatus = JobStatus | 'pending_sync';

/** Skipped by hand, or washed out by rain. */
export const SKIPPED_STATUSES = ['skipped', 'washed_out'] as const;
export const CLOSED_STATUSES = ['completed', ...SKIPPED_STATUSES] as const;

/** Nothing more is owed for the job itself. */
export const SETTLED_STATES = ['paid', 'prepaid'] as const;
export const SETTLED_OR_SETTLING_STATES = [...SETTLED_STATES, 'processing'] as const;
/** Money came in for the job itself, whatever became of it since. */
export const RECEIVED_STATES = ['paid', 'refunded', 'refund_pending', 'disputed'] as const;
export const PAID_STATES = [...RECEIVED_STATES, 'prepaid'] as const;
/** The job was paid or prepaid, or a payment is on its way. */
export const MONEY_COMMITTED_STATES = [...PAID_STATES, 'processing'] as const;
/** The client owes for the job, or will once it is done. */
export const OWED_STATES = ['unpaid', 'invoiced', 'failed'] as const;
/** No money was taken for the job itself, nor is it on its way. */
export const NOTHING_PAID_STATES = [...OWED_STATES, 'no_invoice'] as const;
/** The states in `NOTHING_PAID_STATES`, except "invoiced". A "failed" job may still be on an open invoice. */
export const UNBILLED_STATES = ['unpaid', 'no_invoice', 'failed'] as const;
/** The job needs no invoice of its own. */
export const NOTHING_TO_BILL_STATES = ['prepaid', 'no_invoice'] as const;

export const OWED_INVOICE_STATUSES = ['sent', 'failed'] as const;
/** Invoices whose lines may still change. */
export const OPEN_INVOICE_STATUSES = [...OWED_INVOICE_STATUSES, 'draft'] as const;
export const RESENDABLE_INVOICE_STATUSES = [...OWED_INVOICE_STATUSES, 'processing'] as const;

/** The invoice was paid, whatever became of the money since. */
export const PAID_INVOICE_STATUSES = ['paid', 'refunded', 'disputed'] as const;

/** The states of any e-mail that a client didn't get, also of one that isn't about an invoice. */
export const UNDELIVERED_INVOICE_EMAIL_STATUSES = ['bounced', 'suppressed', 'complained', 'failed'];

/** The states of a season's plan that is still billed. "processing": a bill is being charged. */
export const BILLED_PLAN_STATES = ['active', 'processing'] as const;

/** Whether a state is in a set. With `includes` a misspelt member of the set would compile. */
export const isOneOf = <State extends string>(
  states: readonly NoInfer<State>[],
  state: State | null | undefined,
): boolean => states.some((each) => each === state);
