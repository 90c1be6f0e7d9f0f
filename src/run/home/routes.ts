import { isOneOf, PAID_STATES, type PaymentStatus } from '@/core/states';
import type { TeamMember } from '@/crew/teamDirectory';

/** Whether anybody but the owner and the office works for the business now. A row without the flag is active. */
export const hasFieldCrew = (
  team: readonly (Pick<TeamMember, 'role'> & { is_active?: boolean | null })[],
): boolean => team.some(({ role, is_active }) => role === 'operator' && is_active !== false);

/** The params that open `JobHistory` on the invoices that are sent and unpaid. */
export const owedInvoiceRoute = () => ({ statusFilter: 'invoiced' }) as const;

/** Whether the dearest and the cheapest of a day's jobs deserve a second look. */
export const hasPriceOutlier = (lowest: number, highest: number, jobCount: number): boolean =>
  jobCount >= 3 && Number.isFinite(lowest) && Number.isFinite(highest) && lowest !== highest;

/** A margin gives away both what was earned and what was paid for it. */
export const canShowShiftMargin = (seesPay: boolean, seesFinances: boolean): boolean =>
  seesPay && seesFinances;

/** The invoice of such a job can only be looked at. One whose payment is "processing" still has actions. */
const READ_ONLY_PAYMENT_STATES = PAID_STATES;

interface InvoiceSheets<Job> {
  setPaidSheetJob: (job: Job) => void;
  setActionSheetJob: (job: Job) => void;
}

/** Opens the sheet that fits how the job's payment stands. */
export async function routeInvoiceSheet<Job extends { payment_status?: PaymentStatus | null }>(
  job: Job,
  { setPaidSheetJob, setActionSheetJob }: InvoiceSheets<Job>,
): Promise<void> {
  if (isOneOf(READ_ONLY_PAYMENT_STATES, job.payment_status)) setPaidSheetJob(job);
  else setActionSheetJob(job);
}
