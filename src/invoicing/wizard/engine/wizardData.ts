import { getClient } from '@/core/backend/state';
import { DataError, dataOf } from '@/core/net';
import { fetchActiveAuthorities } from '../../charging/authorities';
import { CONTRACTS_FOR_PRICE } from '../../../../supabase/functions/_shared/contracts/agreedPrice';
import { jobToLineItems } from '../../lines/jobLines';
import type { ServicePreset } from '../../lines/ServiceSelector';
import type { Invoice } from '../../types';

const CALL_MS = 15_000;
const PAYMENT_CHECK_MS = 5000;
const PRESET_JOBS = 50;

const jobsWithClient = () =>
  getClient().from('jobs').select(`*, work_description, clients(*, ${CONTRACTS_FOR_PRICE})`);

export const fetchJob = (jobId: string) => dataOf(jobsWithClient().eq('id', jobId).single(), CALL_MS);

/** The first job that the invoice bills. */
export function fetchMainJob(invoiceId: string) {
  const jobs = jobsWithClient().eq('invoice_id', invoiceId).not('archived', 'is', true);
  return dataOf(jobs.order('created_at').limit(1).maybeSingle(), CALL_MS);
}

export function fetchAppendInvoice(invoiceId: string) {
  const invoices = getClient()
    .from('invoices')
    .select('id, invoice_number, status, items, type, seasonal_plan_id, processing_at');
  return dataOf(invoices.eq('id', invoiceId).maybeSingle(), CALL_MS);
}

export const fetchSavedInvoice = (invoiceId: string): Promise<Invoice> =>
  dataOf(getClient().from('invoices').select('*').eq('id', invoiceId).single(), CALL_MS);

/** The client's saved card or bank account, if AutoPay is active for it. */
export async function fetchAuthority(businessId: string, clientId: string) {
  try {
    return await dataOf(
      fetchActiveAuthorities(businessId).eq('client_id', clientId).limit(1).maybeSingle(),
      CALL_MS,
    );
  } catch (failure) {
    // The invoice can still be sent; only the charge isn't offered.
    if (failure instanceof DataError) return null;
    throw failure;
  }
}

/** The services of the latest visits, each with its price at the latest one, for one unit and without extras. */
export async function fetchRecentServices(businessId: string): Promise<ServicePreset[]> {
  const jobs = await dataOf(
    getClient()
      .from('jobs')
      .select('service_type, price, extra_items, unit_line_items')
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .order('completed_at', { ascending: false, nullsFirst: false })
      .limit(PRESET_JOBS),
  );
  const presets = new Map<string, ServicePreset>();
  for (const job of jobs) {
    const name = job.service_type;
    if (!name || presets.has(name)) continue;
    const price = jobToLineItems(job)[0]?.rate;
    presets.set(name, { name, price: price ? String(price) : '' });
  }
  return [...presets.values()];
}

/** Returns null if the status can't be read. The caller may then still charge: the server refuses a second charge. */
export async function fetchPaymentStatus(jobId: string) {
  const read = getClient().from('jobs').select('payment_status').eq('id', jobId).single();
  return (await dataOf(read, PAYMENT_CHECK_MS).catch(() => null))?.payment_status ?? null;
}

/** Call only after the server has refused the charge: without an answer it may still be running. */
export async function releaseInvoice(invoiceId: string): Promise<void> {
  const update = getClient().from('invoices').update({ status: 'draft', processing_at: null });
  // The server releases a declined invoice itself, so nothing depends on this write.
  await dataOf(update.eq('id', invoiceId).eq('status', 'processing')).catch(() => {});
}
