import { collectInvoices } from '../_shared/billing/collect.ts';
import { scheduled } from '../_shared/scheduled.ts';

/** Runs as soon as jobs are invoiced in bulk, and each minute in which invoices can be charged or sent. */
export const handler = scheduled(collectInvoices);
