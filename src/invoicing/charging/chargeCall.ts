import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { dataOf, functionRefusalOf, replyOf } from '@/core/net';
import { NotSentError, writeJobsOnline } from '@/jobs/writes/writeOnline';

// Charges an invoice to a saved card or bank account. Each screen puts the result into its own words.

const CHARGE_MS = 15_000;
const CHECK_MS = 8000;

/** The server said no, and this request charged nothing. Only this result may put an invoice back to draft. */
export interface ChargeRefusal {
  outcome: 'refused';
  code?: string;
  /** The server's message. */
  text?: string;
  /** The card processor's reason, if `code` is "stripe_error". */
  declineReason?: string;
  /** Set if the amount exceeds this limit. */
  limitCents?: number;
}

export type ChargeResult =
  | { outcome: 'succeeded' | 'processing' | 'already_paid' }
  | ChargeRefusal
  /** The request wasn't sent, or it got no answer and the invoice shows no payment. */
  | { outcome: 'failed'; failure: unknown }
  /** No answer came, and the invoice couldn't be read either: the client may have been charged. */
  | { outcome: 'unconfirmed' };

const word = z.string().min(1).optional().catch(undefined);
const Answer = z.object({
  success: z.boolean().optional().catch(undefined),
  status: word,
  code: word,
  error: word,
  message: word,
  decline_code: word,
  stripe_code: word,
  limit_cents: z.number().optional().catch(undefined),
});

const CHANGES_JOBS: readonly ChargeResult['outcome'][] = ['succeeded', 'processing', 'refused'];

/**
 * Never throws or retries. Reload the invoice after every result. Don't call this inside another write of the invoice's
 * jobs: both would wait for each other.
 */
export async function requestCharge(jobId: string, invoiceId: string): Promise<ChargeResult> {
  const charge = () =>
    fetchAnswer(jobId, invoiceId).then(resultOf, (failure: unknown) => resultFromInvoice(invoiceId, failure));
  try {
    return await writeJobsOnline(
      (job) => job.id === jobId || job.invoice_id === invoiceId,
      charge,
      ({ outcome }) => CHANGES_JOBS.includes(outcome),
    );
  } catch (failure) {
    return failure instanceof NotSentError
      ? { outcome: 'failed', failure }
      : resultFromInvoice(invoiceId, failure);
  }
}

async function fetchAnswer(jobId: string, invoiceId: string) {
  const call = getClient().functions.invoke('stripe-charge-client', { body: { jobId, invoiceId } });
  const reply = await replyOf(call, CHARGE_MS).catch((failure: unknown) => {
    const refusal = functionRefusalOf(failure);
    if (!refusal) throw failure;
    return refusal.body;
  });
  const answer = Answer.safeParse(typeof reply === 'string' ? JSON.parse(reply) : reply);
  // Without a message, so that each screen shows its own text for a failed call.
  if (!answer.success) throw new Error();
  return answer.data;
}

function resultOf(answer: z.infer<typeof Answer>): ChargeResult {
  if (answer.code === 'already_paid') return { outcome: 'already_paid' };
  if (answer.success) return { outcome: answer.status === 'processing' ? 'processing' : 'succeeded' };
  return {
    outcome: 'refused',
    code: answer.code,
    text: answer.error ?? answer.message,
    declineReason: answer.decline_code ?? answer.stripe_code,
    limitCents: answer.limit_cents,
  };
}

/**
 * Reads the outcome from the invoice if the call got no answer in time. The server sets the invoice to "processing"
 * before it charges the client.
 */
async function resultFromInvoice(invoiceId: string, failure: unknown): Promise<ChargeResult> {
  try {
    const read = getClient().from('invoices').select('status').eq('id', invoiceId).single();
    const { status } = await dataOf(read, CHECK_MS);
    if (status === 'paid') return { outcome: 'succeeded' };
    return status === 'processing' ? { outcome: 'processing' } : { outcome: 'failed', failure };
  } catch {
    return { outcome: 'unconfirmed' };
  }
}
