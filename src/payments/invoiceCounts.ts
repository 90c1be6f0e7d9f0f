import type { BackendClient } from '@/core/backend/state';
import { dataAndCountOf, type DataError, dataOf } from '@/core/net';
import {
  OWED_INVOICE_STATUSES,
  UNDELIVERED_INVOICE_EMAIL_STATUSES as UNDELIVERED,
  type InvoiceStatus,
} from '@/core/states';
import { hasLostEmail } from '@/clients/emailStatus';

/** How many invoices and finished jobs are owed, and how many unpaid invoices had their payment declined. */
export async function fetchInvoiceAttentionCounts(client: BackendClient, businessId: string) {
  const unpaid = (status: InvoiceStatus, columns = 'id') =>
    client
      .from('invoices')
      .select(columns, { count: 'exact', head: true })
      .match({ user_id: businessId, status })
      .neq('type', 'quote')
      .is('paid_at', null);
  const [owed, failed, sentAndDeclined] = await Promise.all([
    dataAndCountOf(
      client.from('owed').select('id', { count: 'exact', head: true }).eq('user_id', businessId),
    ),
    dataAndCountOf(unpaid('failed')),
    // A visit can still be "failed" after its invoice was sent again.
    dataAndCountOf(
      unpaid('sent', 'id, jobs!jobs_invoice_id_fkey!inner(id)')
        .eq('jobs.payment_status', 'failed')
        .eq('jobs.archived', false),
    ),
  ]);
  return { owed: owed.count, declined: failed.count + sentAndDeclined.count };
}

const MOST_ROWS = 1000;

/**
 * How many owed invoices have a failed e-mail, by the `email_status` of the invoice or of one of its jobs. Leaves out
 * invoices that were texted or shared since.
 */
export async function countUndeliveredInvoices(client: BackendClient, businessId: string): Promise<number> {
  const sent = <Columns extends string>(columns: Columns) =>
    client
      .from('invoices')
      .select(columns)
      .eq('user_id', businessId)
      .eq('type', 'invoice')
      .in('status', OWED_INVOICE_STATUSES)
      .limit(MOST_ROWS);
  const [byInvoice, byJob] = await Promise.all([
    readUnlessMissing(client, () =>
      dataOf(sent('id, sent_via, email_status').in('email_status', UNDELIVERED)),
    ),
    dataOf(
      sent('id, sent_via, jobs!jobs_invoice_id_fkey!inner(email_status)').in(
        'jobs.email_status',
        UNDELIVERED,
      ),
    ),
  ]);
  return new Set([...byInvoice, ...byJob].filter(hasLostEmail).map(({ id }) => id)).size;
}

const ASK_AGAIN_MS = 5 * 60 * 1000;
const missingUntil = new WeakMap<BackendClient, number>();

/** No rows if the database has no `email_status` for invoices yet. */
async function readUnlessMissing<Row>(client: BackendClient, read: () => Promise<Row[]>): Promise<Row[]> {
  if (Date.now() < (missingUntil.get(client) ?? 0)) return [];
  try {
    return await read();
  } catch (failure) {
    const { code, message } = failure as DataError;
    if (code !== '42703' || !/email_status/i.test(message)) throw failure;
    missingUntil.set(client, Date.now() + ASK_AGAIN_MS);
    return [];
  }
}
