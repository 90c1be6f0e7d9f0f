import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { SHOWN_INVOICE } from '@/invoicing/sheetEntries';
import { SHOWN_JOB_WITH_CLIENT } from '@/jobs/job';

const READ_MS = 8000;

export const fetchSheetInvoice = (invoiceId: string) =>
  dataOf(getClient().from('invoices').select(SHOWN_INVOICE).eq('id', invoiceId).maybeSingle(), READ_MS);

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
