import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import type { Database, Json } from '@/core/database';
import { dataOf, replyOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';
import type { Invoice } from '../types';

// Nothing locks an invoice while a member edits it: the client may pay or accept it meanwhile, or a colleague may void
// it. So its updates name the state that they expect, and find no row when that has changed.

type Invoices = Database['public']['Tables']['invoices'];

export const STEP_MS = 15_000;
const RECORD_MS = 6000;

const invoices = () => getClient().from('invoices');

const ask = <T>(call: () => Parameters<typeof dataOf<T>>[0]): Promise<T> =>
  withAuthRetry(() => dataOf(call(), STEP_MS));

export const fetchInvoice = (id: string): Promise<Invoice> =>
  ask(() => invoices().select('*').eq('id', id).single());

/** Returns the row's creation time. */
export const insertInvoice = async (row: Invoices['Insert']): Promise<string> =>
  (await ask(() => invoices().insert(row).select('created_at').single())).created_at;

/** Inserts a visit's invoice and links the two in one step, if the visit can still be invoiced. */
export async function insertInvoiceOfVisit(jobId: string, row: Invoices['Insert']): Promise<string> {
  const insert = () => getClient().rpc('add_visit_invoice', { p_job_id: jobId, p_invoice: row as Json });
  return (await writeJobsOnline([jobId], () => ask(insert)))!;
}

export const updateIfStill = async ({ id, status }: Invoice, columns: Invoices['Update']): Promise<boolean> =>
  !!(await ask(() => invoices().update(columns).match({ id, status }).select('id').maybeSingle()));

/** Returns the updated invoice with its visits, or null if it is being paid or has one of the `statuses`. */
export const updateUnless = (id: string, statuses: Invoice['status'][], columns: Invoices['Update']) =>
  ask(() =>
    invoices()
      .update(columns)
      .eq('id', id)
      .is('processing_at', null)
      .is('stripe_payment_intent_id', null)
      .notIn('status', statuses)
      .select(
        `id, visits:jobs!jobs_invoice_id_fkey(id, status, payment_status, scheduled_date, started_at, completed_at,
          updated_at)`,
      )
      .maybeSingle(),
  );

export async function fetchInvoiceOfVisit(jobId: string) {
  const read = () => getClient().from('jobs').select('invoice:invoices!jobs_invoice_id_fkey(*)');
  return (await ask(() => read().eq('id', jobId).maybeSingle()))?.invoice ?? null;
}

export const markClientUnitBilling = (clientId: string) =>
  ask(() => getClient().from('clients').update({ unit_billing: true }).eq('id', clientId));

export async function recordSend(id: string, via: 'sms' | 'share'): Promise<void> {
  const columns = { last_sent_at: new Date().toISOString(), sent_via: via };
  await dataOf(invoices().update(columns).eq('id', id).neq('status', 'paid'), RECORD_MS);
}

const link = z.string().catch('');
const LinksAnswer = z.object({ payUrl: link, setupUrl: link, viewUrl: link });

export async function fetchLinks(invoiceId: string) {
  const call = () => getClient().functions.invoke('generate-invoice-links', { body: { invoiceId } });
  return LinksAnswer.parse(await withAuthRetry(() => replyOf(call(), STEP_MS)));
}
