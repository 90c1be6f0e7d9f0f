import { z } from 'zod';
import { FunctionError, pause, functionRefusalOf } from '@/core/net';
import { type EmailWitness, readEmailWitness, requestInvoiceEmail } from './emailData';

// The e-mail may be sent even if the server's reply gets lost. So the document's row is read before the call, and again
// afterwards if the outcome is unclear.

export interface EmailOutcome {
  /**
   * "waiting": the server tries again later. "unconfirmed": it may have been sent, so the user is asked to check
   * before sending again.
   */
  kind: 'sent' | 'waiting' | 'unconfirmed' | 'failed';
  /** The reason for a failure. With "sent", "throttled" means that an earlier call asked for the same e-mail. */
  code?: string;
  /** For "throttled": "recent" if the earlier call has sent the e-mail, "queued" if it may have sent it. */
  reason?: string;
  /** The function's own message for a failure. */
  message?: string;
}

interface EmailOptions {
  timeoutMs?: number;
  /** The pauses between reads of the row, if the answer got lost. */
  delaysMs?: readonly number[];
  sleep?: (ms: number) => Promise<void>;
}

const SEND_TIMEOUT_MS = 45_000;
const RECONCILE_DELAYS_MS = [1500, 1500, 1500];

const UNDELIVERED = ['bounced', 'suppressed', 'complained'];

const word = z.string().min(1).optional().catch(undefined);
const Answer = z
  .object({
    success: z.boolean().optional().catch(undefined),
    code: word,
    reason: word,
    message: word,
    error: word,
  })
  .catch({});
type Answer = z.infer<typeof Answer>;

/** E-mails an invoice or a quote to its client. Throws only for a refused sign-in: call it in `withAuthRetry`. */
export async function sendInvoiceEmail(invoiceId: string, options: EmailOptions = {}): Promise<EmailOutcome> {
  const before = await readEmailWitness(invoiceId);
  const outcome = await askToSend(invoiceId, options.timeoutMs ?? SEND_TIMEOUT_MS);
  return outcome ?? reconcileEmailSend(invoiceId, before, options);
}

/** Null when no answer came, or it doesn't say what happened. */
async function askToSend(invoiceId: string, timeoutMs: number): Promise<EmailOutcome | null> {
  try {
    const answer = Answer.parse(await requestInvoiceEmail(invoiceId, timeoutMs));
    if (answer.success === false && !answer.code) return { kind: 'failed', message: answer.message };
    return outcomeOf(answer);
  } catch (failure) {
    if (failure instanceof FunctionError && failure.status === 401) throw failure;
    return outcomeOf(Answer.parse(functionRefusalOf(failure)?.body));
  }
}

function outcomeOf({ success, code, reason, message, error }: Answer): EmailOutcome | null {
  if (success && code === 'waiting') return { kind: code };
  if (success) return { kind: 'sent', code, reason };
  if (code === 'email_unconfirmed') return { kind: 'unconfirmed' };
  return code ? { kind: 'failed', code, message: message ?? error } : null;
}

/** Finds out from the row whether the e-mail was sent. `before` is the row as it was before the call. */
async function reconcileEmailSend(
  invoiceId: string,
  before: EmailWitness | null,
  { delaysMs = RECONCILE_DELAYS_MS, sleep = pause }: EmailOptions = {},
): Promise<EmailOutcome> {
  if (!before) return { kind: 'unconfirmed' };
  for (const delay of [null, ...delaysMs]) {
    if (delay !== null) await sleep(delay);
    const after = await readEmailWitness(invoiceId);
    if (!after) continue;
    const kind = judgeWitness(before, after);
    if (kind === 'failed') return { kind, code: `email_${after.email_status}` };
    if (kind !== 'pending') return { kind };
  }
  return { kind: 'unconfirmed' };
}

export function judgeWitness(before: EmailWitness, after: EmailWitness): EmailOutcome['kind'] | 'pending' {
  if (after.resend_message_id && after.resend_message_id !== before.resend_message_id) {
    return UNDELIVERED.includes(after.email_status ?? '') ? 'failed' : 'sent';
  }
  if (after.last_sent_at && !before.last_sent_at) return 'sent';
  // The row has got no new message id since the call. So if its status has become "failed", that may be a late report
  // about an earlier e-mail.
  return after.email_status === 'failed' && before.email_status !== 'failed' ? 'unconfirmed' : 'pending';
}
