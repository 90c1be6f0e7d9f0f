import { collectInvoices } from '../_shared/billing/collect.ts';
import { scheduled } from '../_shared/scheduled.ts';

/** Runs when a batch of invoices was queued, and each minute while some of it is left. */
export const handler = scheduled(collectInvoices);
