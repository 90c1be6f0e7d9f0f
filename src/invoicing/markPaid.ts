import { getClient } from '@/core/backend/state';
import { isMissingFunctionError } from '@/core/dbErrors';
import { isRecord } from '@/core/json';
import { DataError, dataOf, FunctionError, pause, replyOf, withTimeout } from '@/core/net';
import { MONEY_COMMITTED_STATES } from '@/core/states';
import { jobsUpdate } from '@/jobs/writes/writeData';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';

// Money that came by other means than the card processor.

const WRITE_MS = 8000;
const MARK_MS = 15_000;
const RETRY_AFTER_MS = 1500;
const NOT_MARKED = 'Could not mark as paid.';
const NO_CONNECTION = 'No connection — the invoice was NOT changed. Try again when you have signal.';
const NOT_UPDATED = 'Could not update the job.';

export type InvoiceMarkPaidResult = { ok: true; warning?: string } | { ok: false; msg: string };

/** Never throws. Marking an invoice twice does no harm, so a request without an answer is sent once more. */
export async function invokeMarkPaid(invoiceId: string, paidAt?: string): Promise<InvoiceMarkPaidResult> {
  const first = await markOnce({ invoiceId, paidAt });
  if (first) return first;
  await pause(RETRY_AFTER_MS);
  return (await markOnce({ invoiceId, paidAt })) ?? { ok: false, msg: NO_CONNECTION };
}

/** Null when no answer came. */
async function markOnce(body: { invoiceId: string; paidAt?: string }): Promise<InvoiceMarkPaidResult | null> {
  try {
    const reply = await writeJobsOnline(
      (job) => job.invoice_id === body.invoiceId,
      () => replyOf(getClient().functions.invoke('invoice-mark-paid', { body }), MARK_MS),
    );
    if (!reply) return { ok: true };
    const { success, warning, error } = isRecord(reply) ? reply : {};
    if (success !== true) return { ok: false, msg: (typeof error === 'string' && error) || NOT_MARKED };
    return { ok: true, ...(typeof warning === 'string' && warning && { warning }) };
  } catch (failure) {
    return failure instanceof FunctionError ? { ok: false, msg: failure.message || NOT_MARKED } : null;
  }
}

interface JobMarkPaidResult {
  error: Error | null;
  /** Why the backend left the job as it is. Not an error: the next load shows the job's state. */
  refusal?: string;
}

/** Never throws. If another phone has invoiced the job meanwhile, that invoice is marked as paid. */
export async function markJobPaidNoInvoice(jobId: string): Promise<JobMarkPaidResult> {
  try {
    const result = await writeJobsOnline([jobId], () => markOnBackend(jobId));
    if (result.refusal !== 'has_invoice') return result;
    const read = getClient().from('jobs').select('invoice_id').eq('id', jobId).single();
    const { invoice_id } = await dataOf(read, WRITE_MS);
    const marked = await invokeMarkPaid(invoice_id!);
    return { error: marked.ok ? null : new Error(marked.msg) };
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
    jobsUpdate({ payment_status: 'paid', paid_at: new Date().toISOString() })
      .eq('id', jobId)
      .is('invoice_id', null)
      .is('stripe_payment_intent_id', null)
      .notIn('payment_status', MONEY_COMMITTED_STATES),
    WRITE_MS,
  );
