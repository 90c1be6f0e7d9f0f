import { getClient } from '@/core/backend/state';
import { isMissingFunctionError } from '@/core/dbErrors';
import { isRecord } from '@/core/json';
import { DataError, dataOf, withTimeout } from '@/core/net';
import { MONEY_COMMITTED_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';

// Money that came by other means than the card processor.

const WRITE_MS = 8000;
const NOT_UPDATED = 'Could not update the job.';

export type InvoiceMarkPaidResult = { ok: true; warning?: string } | { ok: false; msg: string };

/** The backend can't mark an invoice paid yet, and the answer says so. */
export const invokeMarkPaid = async (_invoiceId: string): Promise<InvoiceMarkPaidResult> => ({
  ok: false,
  msg: t('invoices.cantMarkPaidYet'),
});

interface JobMarkPaidResult {
  error: Error | null;
  /** Why the backend left the job as it is. That is no error: the next load shows how it stands. */
  refusal?: string;
}

/** Never fails. */
export async function markJobPaidNoInvoice(jobId: string): Promise<JobMarkPaidResult> {
  try {
    return await writeJobsOnline([jobId], () => markOnBackend(jobId));
  } catch (failure) {
    return { error: failure instanceof Error ? failure : new Error(NOT_UPDATED) };
  }
}

async function markOnBackend(jobId: string): Promise<JobMarkPaidResult> {
  const call = getClient().rpc('mark_job_paid_no_invoice', { p_job_id: jobId });
  const answer = await withTimeout(call, WRITE_MS, 'mark paid timed out');
  if (!answer.error) return resultOf(answer.data);
  if (!isMissingFunctionError(answer.error, 'mark_job_paid_no_invoice')) throw new DataError(answer);
  await markDirectly(jobId);
  return { error: null };
}

function resultOf(answer: unknown): JobMarkPaidResult {
  if (!isRecord(answer)) return { error: new Error(NOT_UPDATED) };
  const { marked, reason } = answer;
  if (marked === true) return { error: null };
  return { error: null, refusal: typeof reason === 'string' ? reason : 'not_found' };
}

/** For a backend that is older than the app. */
const markDirectly = (jobId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .update({ payment_status: 'paid', paid_at: new Date().toISOString() })
      .eq('id', jobId)
      .is('invoice_id', null)
      .is('stripe_payment_intent_id', null)
      .notIn('payment_status', MONEY_COMMITTED_STATES),
    WRITE_MS,
  );
