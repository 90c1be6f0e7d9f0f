import { isNetReachable } from '@/core/net';
import { network } from '@/platform/network';
import {
  fetchConfirmedSmsStatus,
  fetchServerSmsStatus,
  mayHaveGone,
  newIdempotencyKey,
  sendServerSms,
  serverSmsAvailableHere,
} from './serverSms';
import type { SmsError } from './serverSmsAnswers';

interface InvoiceTextRequest {
  clientId?: string | null;
  /** Never the id of a quote. */
  invoiceId: string;
  reminder: boolean;
  /** The backend only texts the number in the client's record. */
  sameAsClientPhone: boolean;
}

export type InvoiceTextRoute =
  /** `held`: the backend sends the text later. */
  | { via: 'server'; held: boolean }
  /** It may have been sent: don't text it again from the phone. */
  | { via: 'unknown' }
  /** The phone must send the text. If there is a `reason`, tell the user. */
  | { via: 'phone'; reason?: SmsError };

/** Texts an invoice through the backend, if possible. Never throws. */
export async function textInvoiceFromServer(request: InvoiceTextRequest): Promise<InvoiceTextRoute> {
  const { clientId, invoiceId, reminder, sameAsClientPhone } = request;
  if (!clientId || !sameAsClientPhone || !serverSmsAvailableHere()) return { via: 'phone' };
  if (!(await network.read().then(isNetReachable, () => true))) return { via: 'phone' };

  const status = await fetchConfirmedSmsStatus();
  if (status?.step !== 'approved') return { via: 'phone' };
  if (status.usage.left <= 0) return { via: 'phone', reason: 'allowance_used' };

  const template = reminder ? 'invoice_reminder' : 'invoice_send';
  const sent = await sendServerSms({ clientId, invoiceId, template, idempotencyKey: newIdempotencyKey() });
  // So that screens show the credits that are left.
  void fetchServerSmsStatus(true);
  if (sent.ok) return { via: 'server', held: sent.status === 'scheduled' || !!sent.awaitingCredits };
  return mayHaveGone(sent.error) ? { via: 'unknown' } : { via: 'phone', reason: sent.error };
}
