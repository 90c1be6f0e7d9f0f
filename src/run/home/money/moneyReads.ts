import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { SHOWN_JOB_WITH_CLIENT } from '@/jobs/job';

const READ_MS = 8000;

const INVOICE_COLUMNS = `id, invoice_number, status, due_date, share_token, short_view_url, stripe_pay_url,
  last_sent_at, sent_via, total_amount, net_amount, fees_passed, gst_amount, stripe_fee, processing_at,
  stripe_payment_intent_id, last_reminded_at, reminders_sent_count, checkout_session_id, checkout_expires_at,
  replaced_payment_intent_id, above_autopay_limit`;

export const fetchSheetInvoice = (invoiceId: string) =>
  dataOf(getClient().from('invoices').select(INVOICE_COLUMNS).eq('id', invoiceId).maybeSingle(), READ_MS);

export const fetchPendingJob = (businessId: string, jobId: string) =>
  dataOf(
    getClient()
      .from('jobs')
      .select(SHOWN_JOB_WITH_CLIENT)
      .eq('id', jobId)
      .eq('user_id', businessId)
      .eq('status', 'pending')
      .not('archived', 'is', true)
      .maybeSingle(),
    READ_MS,
  );
