import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { MONEY_COMMITTED_STATES } from '@/core/states';
import { isMoneyCommitted, type JobUpdate } from '@/jobs/job';
import { otherInvoiceOf } from '@/jobs/toInvoice';
import { keepsStop } from '@/jobs/workEnd';
import { updateJobsOnline } from '@/jobs/writes/writeOnline';

const jobsOf = <Columns extends string>(businessId: string, columns: Columns) =>
  getClient().from('jobs').select(columns).eq('user_id', businessId);

export type VisitToUndo = Awaited<ReturnType<typeof fetchVisitToUndo>>;

export const fetchVisitToUndo = (businessId: string, id: string) =>
  dataOf(
    jobsOf(
      businessId,
      `id, status, invoice_id, bill_to_invoice_id, payment_status, price, scheduled_date, assigned_to, started_at,
        completed_at, done_at, paid_at, invoice:invoices!jobs_invoice_id_fkey(last_sent_at)`,
    )
      .eq('id', id)
      .single(),
  );

/**
 * Whether the visit was billed before it was completed, or on another visit's invoice. Undoing the visit leaves such a
 * bill alone. Skipping creates no bill, so any bill of a skipped visit is from before the skip.
 */
export function undoKeepsBill(visit: VisitToUndo): boolean {
  const billedAt = visit.invoice?.last_sent_at ?? visit.paid_at;
  return (
    visit.status !== 'completed' ||
    !!otherInvoiceOf(visit) ||
    Date.parse(billedAt ?? '') < Date.parse(visit.done_at ?? '')
  );
}

export async function fetchNextVisitDay(businessId: string, id: string): Promise<string | null> {
  const later = jobsOf(businessId, 'scheduled_date').eq('recurrence_source_id', id).eq('archived', false);
  return (await dataOf(later.order('scheduled_date').limit(1).maybeSingle()))?.scheduled_date ?? null;
}

export async function fetchUndoableStops(businessId: string, ids: string[]) {
  const rows = await dataOf(
    jobsOf(businessId, 'id, invoice_id, payment_status, assigned_to, started_at, completed_at').in('id', ids),
    10_000,
  );
  return rows.filter(({ payment_status }) => !isMoneyCommitted(payment_status));
}

/** A prepaid visit can be reopened: it goes back to the client's balance. */
const MONEY_MOVED = MONEY_COMMITTED_STATES.filter((state) => state !== 'prepaid');

/** Sets a job back to pending and unpaid. With `keepsStop`, its timer stays stopped. */
const reopened = (keepsStop: boolean): JobUpdate => ({
  status: 'pending',
  payment_status: 'unpaid',
  invoice_id: null,
  ...(!keepsStop && { completed_at: null }),
});

type Times = Pick<VisitToUndo, 'assigned_to' | 'started_at' | 'completed_at'>;

export async function reopenVisit(
  businessId: string,
  visit: VisitToUndo,
  dayJobs: readonly Times[],
): Promise<void> {
  const wasDone = visit.status === 'completed';
  const { payment_status, invoice_id, ...work } = reopened(
    wasDone ? keepsStop(visit, dayJobs) : !!visit.started_at,
  );
  const money = undoKeepsBill(visit) ? {} : { payment_status, invoice_id };
  await updateJobsOnline([visit.id], { ...work, ...money, skip_reason: null }, (update) => {
    const own = update.eq('user_id', businessId).eq('status', visit.status);
    return undoKeepsBill(visit) ? own : own.notIn('payment_status', MONEY_MOVED);
  });
}

/** Leaves out stops that are paid by now. Unlike `reopenVisit`, it also leaves out those paid with a prepaid visit. */
export async function reopenStops(
  businessId: string,
  stops: (Times & { id: string })[],
  dayJobs: readonly Times[],
): Promise<void> {
  for (const isKept of [false, true]) {
    const ids = stops.filter((stop) => keepsStop(stop, dayJobs) === isKept).map(({ id }) => id);
    if (!ids.length) continue;
    await updateJobsOnline(ids, reopened(isKept), (update) =>
      update.eq('user_id', businessId).notIn('payment_status', MONEY_COMMITTED_STATES),
    );
  }
}
