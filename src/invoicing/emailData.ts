import { getClient } from '@/core/backend/state';
import { dataOf, replyOf } from '@/core/net';
import type { Invoice } from './types';

/** The columns that the backend writes when it sends a document's e-mail. */
export type EmailWitness = Pick<Invoice, 'last_sent_at' | 'email_status' | 'resend_message_id'>;

const WITNESS_MS = 4000;

/** Null when the row can't be read. */
export async function readEmailWitness(invoiceId: string): Promise<EmailWitness | null> {
  try {
    const read = getClient().from('invoices').select('last_sent_at, email_status, resend_message_id');
    return await dataOf(read.eq('id', invoiceId).maybeSingle(), WITNESS_MS);
  } catch {
    return null;
  }
}

export const requestInvoiceEmail = (invoiceId: string, ms: number): Promise<unknown> =>
  replyOf(getClient().functions.invoke('send-invoice-email', { body: { invoiceId } }), ms);
