import { isOneOf, PAID_STATES, type PaymentStatus } from '@/core/states';

/** The params that open `JobHistory` with its filter "Owed". */
export const owedInvoiceRoute = () => ({ statusFilter: 'invoiced' }) as const;

/** Not "processing": an invoice that is being paid still has actions. */
const READ_ONLY_PAYMENT_STATES = PAID_STATES;

interface InvoiceSheets<Job> {
  setPaidSheetJob: (job: Job) => void;
  setActionSheetJob: (job: Job) => void;
}

export async function routeInvoiceSheet<Job extends { payment_status?: PaymentStatus | null }>(
  job: Job,
  { setPaidSheetJob, setActionSheetJob }: InvoiceSheets<Job>,
): Promise<void> {
  if (isOneOf(READ_ONLY_PAYMENT_STATES, job.payment_status)) setPaidSheetJob(job);
  else setActionSheetJob(job);
}
