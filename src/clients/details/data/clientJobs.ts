import type { Row } from '@/core/database';
import type { InvoiceStatus } from '@/core/states';
import { compareTexts } from '@/core/compareTexts';
import type { SavedClient } from '../../types';

type ListedJob = Pick<Row<'jobs'>, 'status' | 'scheduled_date'> & {
  invoice?: { status: InvoiceStatus } | null;
};

const byDay = (one: ListedJob, other: ListedJob) =>
  compareTexts(one.scheduled_date ?? '', other.scheduled_date ?? '');

/** Leaves out skipped and rained-off jobs, and finished jobs whose invoice is void. `today` is the business's day. */
export function splitClientJobs<Job extends ListedJob>(jobs: readonly Job[], today: string) {
  const pending = jobs.filter(({ status }) => status === 'pending');
  const isPast = ({ scheduled_date }: Job) => !!scheduled_date && scheduled_date < today;
  return {
    upcoming: pending.filter((job) => !isPast(job)).sort(byDay),
    notDone: pending.filter(isPast).sort((one, other) => byDay(other, one)),
    completed: jobs.filter(({ status, invoice }) => status === 'completed' && invoice?.status !== 'void'),
  };
}

export const clientBookingAllowed = (client?: Pick<SavedClient, 'archived'> | null): boolean =>
  !!client && client.archived !== true;
