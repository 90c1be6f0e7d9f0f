import { t } from '@/i18n/messages';
import type { HomeJob } from '../types';
import type { fetchSheetInvoice } from './moneyReads';

export type SheetJob = ReturnType<typeof sheetJobOf>;

/** A job of the run in the shape that the invoice sheets read. */
export const sheetJobOf = (job: HomeJob, invoice: Awaited<ReturnType<typeof fetchSheetInvoice>>) => ({
  ...job,
  client: {
    id: job.clientId,
    name: job.clientName || t('dayClosure.unknown'),
    phone: job.phone,
    email: job.email,
  },
  hasActiveMandate: job.has_authority,
  invoice,
});
