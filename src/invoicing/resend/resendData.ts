import { getClient } from '@/core/backend/state';
import type { Row } from '@/core/database';
import { dataOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { OPEN_INVOICE_STATUSES, RESENDABLE_INVOICE_STATUSES } from '@/core/states';

const CALL_MS = 8000;

export const fetchInvoice = (id: string, user_id: string) =>
  withAuthRetry(() =>
    dataOf(getClient().from('invoices').select('*').match({ id, user_id }).single(), CALL_MS),
  );

export const fetchClient = (id: string, user_id: string) =>
  dataOf(getClient().from('clients').select('*').match({ id, user_id }).single(), CALL_MS);

/** Returns false if the invoice has been paid or voided meanwhile. */
export async function recordResend(
  { id, user_id, status }: Pick<Row<'invoices'>, 'id' | 'user_id' | 'status'>,
  sent_via: string,
): Promise<boolean> {
  const isDraft = status === 'draft';
  const update = getClient()
    .from('invoices')
    .update({ last_sent_at: new Date().toISOString(), sent_via, ...(isDraft && { status: 'sent' }) })
    .match({ id, user_id })
    .in('status', isDraft ? OPEN_INVOICE_STATUSES : RESENDABLE_INVOICE_STATUSES);
  return !!(await dataOf(update.select('id').maybeSingle(), CALL_MS));
}
