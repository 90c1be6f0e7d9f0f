import type { Row } from './database';

export type JobStatus = Row<'jobs'>['status'];
export type PaymentStatus = Row<'jobs'>['payment_status'];
export type InvoiceStatus = Row<'invoices'>['status'];

/** On the phone a job may also be "pending_sync": booked without a network, so the backend doesn't have it yet. */
export type ShownStatus = JobStatus | 'pending_sync';

/** Whether a state is in a set. With `includes` a misspelt member of the set would compile. */
export const isOneOf = <State extends string>(
  states: readonly NoInfer<State>[],
  state: State | null | undefined,
): boolean => states.some((each) => each === state);
