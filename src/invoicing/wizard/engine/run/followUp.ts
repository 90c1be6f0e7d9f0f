import { logger } from '@/core/logging/logger';
import { settleFollowUpJob } from '../../../send/followUp';
import { billsJob } from '../append';
import type { SavedRun } from './types';

/** Closes the follow-up visit whose lines went onto this invoice. If that fails, opening the visit again does it. */
export async function settleAppendedVisit({ appendTarget, request, saved }: SavedRun): Promise<void> {
  if (!appendTarget) return;
  const { followUp } = appendTarget;
  const log = (event: string) =>
    logger.logEvent(event, { invoiceId: saved.invoiceId, followUpJobId: followUp.id });
  // The user has removed its lines, so it still needs an invoice.
  if (!billsJob(request.items, followUp.id)) return log('invoice_extra_settle_skipped');
  try {
    await settleFollowUpJob(followUp);
    log('invoice_extra_appended');
  } catch {
    log('invoice_extra_settle_failed');
  }
}
