import { collectInvoices } from '../_shared/billing/collect.ts';
import { scheduled } from '../_shared/scheduled.ts';

/** Runs when invoices are queued, and then each minute in which some can be charged or sent. */
export const handler = scheduled(collectInvoices);
