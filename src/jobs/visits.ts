import type { Database } from '@/core/database';
import type { ShownStatus } from '@/core/states';
import { isToDo } from './status';

type Tables = Database['public']['Tables'];

/** A job with the columns that were selected, or as the phone's copy has it. */
export type VisitRow = { id: string } & {
  [Column in Exclude<keyof Tables['jobs']['Row'], 'id' | 'status'>]?: Tables['jobs']['Row'][Column] | null;
} & { status?: ShownStatus | null };

export type PrepaidRow = Partial<Tables['prepaid_balances']['Row']>;

export type Dated<Row> = Row & { scheduled_date: string };

/** Booked for a day and still to be done, also when the backend doesn't have it yet. */
export const isOpenVisit = <Row extends VisitRow>(row: Row): row is Dated<Row> =>
  !row.archived && !!row.scheduled_date && isToDo(row);

export const hasNoBill = (row: VisitRow): boolean =>
  !row.invoice_id && !row.bill_to_invoice_id && (row.payment_status || 'unpaid') === 'unpaid';
