import { logger } from '@/core/logging/logger';
import { closeVisit } from '../../../send/visitWrites';
import { billsJob } from '../append';
import { fetchJob } from '../wizardData';
import type { SavedRun } from './types';

/** Completes a due follow-up visit whose lines are on this invoice. The backend has set the visit's payment status. */
export async function closeAppendedVisit({ appendTarget, request, saved }: SavedRun): Promise<void> {
  if (!appendTarget) return;
  const { id, status } = appendTarget.followUp;
  const isBilled = billsJob(request.items, id);
  const event = isBilled ? 'invoice_extra_appended' : 'invoice_extra_settle_skipped';
  logger.logEvent(event, { invoiceId: saved.invoiceId, followUpJobId: id });
  if (!isBilled || status === 'completed') return;
  // Read the visit again: `closeVisit` needs its `updated_at`, which changed when the invoice was saved.
  const visit = await fetchJob(id).catch(() => null);
  if (visit) await closeVisit(visit, visit, null);
}
