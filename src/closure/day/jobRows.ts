import { getBusinessDateOffset, isoDayWeekday } from '@/core/businessDay';
import { embeddedRow } from '@/core/embedded';
import type { PaymentStatus } from '@/core/states';
import { t } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { isInvoiced, isToInvoice, isUnbilledWork } from '@/jobs/toInvoice';
import type { ClosureDayJob } from './closureData';

/** A job that was done or skipped on the day, as a list shows it. */
export interface DayClosureJobRow {
  id: string;
  clientName: string;
  serviceType: string;
  price: number;
  status: ClosureDayJob['status'];
  operatorName: string;
  notes: string | null;
  invoiced: boolean;
  /** Billed on the invoice of another job */
  billToInvoice: boolean;
  paymentStatus: PaymentStatus;
  /** The name of the person who made the edit that `editReason` explains; null for nobody */
  editedBy: string | null;
  editReason: string | null;
  skipReason: string | null;
  startedAt: string | null;
  completedAt: string | null;
  /** For the actions and the job's editor */
  raw: ClosureDayJob;
}

export function closureJobRow(job: ClosureDayJob, names: ReadonlyMap<string, string>): DayClosureJobRow {
  const nameOf = (id: string | null) => (id && names.get(id)) || null;
  return {
    id: job.id,
    clientName: embeddedRow(job.clients)?.name || t('dayClosure.unknown'),
    serviceType: job.service_type || t('dayClosure.service'),
    price: job.price ?? 0,
    status: job.status,
    operatorName: nameOf(job.assigned_to) ?? t('dayClosure.unassigned'),
    notes: job.notes,
    invoiced: isInvoiced(job),
    billToInvoice: !!job.bill_to_invoice_id,
    paymentStatus: job.payment_status ?? 'unpaid',
    editedBy: job.edited_by && (nameOf(job.edited_by) ?? t('dayClosure.unknown')),
    editReason: job.edit_reason || null,
    skipReason: job.skip_reason || null,
    startedAt: job.started_at,
    completedAt: job.completed_at,
    raw: job,
  };
}

export const jobsToInvoice = <Job extends ClosureDayJob>(jobs: readonly Job[]): Job[] =>
  jobs.filter(isToInvoice);

/** The next day, or Monday when that falls on the weekend. */
export function nextWeekday(date: string): string {
  const tomorrow = getBusinessDateOffset(date, 1);
  const daysToMonday = { 0: 1, 6: 2 }[isoDayWeekday(tomorrow)] ?? 0;
  return getBusinessDateOffset(tomorrow, daysToMonday);
}

const byPriceFalling = (rows: readonly DayClosureJobRow[]) => [...rows].sort((a, b) => b.price - a.price);

export function summarizeDayRows(rows: readonly DayClosureJobRow[]) {
  const completed = rows.filter(({ status }) => status === 'completed');
  const byPrice = byPriceFalling(completed);
  return {
    completed,
    skipped: rows.filter(({ status }) => status === 'skipped'),
    completedTotal: sumOfPrices(completed),
    invoicedCount: completed.filter((row) => row.invoiced || row.paymentStatus === 'paid').length,
    pendingCount: completed.filter(({ raw }) => isUnbilledWork(raw)).length,
    outliers: completed.length < 3 ? null : { highest: byPrice[0]!, lowest: byPrice.at(-1)! },
    withNotes: completed.filter(({ notes }) => notes),
    edited: completed.filter(({ editedBy }) => editedBy),
    groups: operatorGroups(completed),
    byPrice,
  };
}

function operatorGroups(completed: readonly DayClosureJobRow[]) {
  const groups = new Map<string, DayClosureJobRow[]>();
  for (const row of completed) groups.set(row.operatorName, [...(groups.get(row.operatorName) ?? []), row]);
  return [...groups].map(([name, jobs]) => ({ name, jobs, total: sumOfPrices(jobs), count: jobs.length }));
}
