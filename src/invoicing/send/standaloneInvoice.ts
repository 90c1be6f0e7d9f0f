import type { BilledJob } from '../types';

/** Whether the record stands for a document without a visit, and so has no row in `jobs`. */
export const isStandaloneInvoice = (job: Pick<BilledJob, 'id' | '_isStandaloneInvoice'>): boolean =>
  job._isStandaloneInvoice === true || job.id.startsWith('standalone-inv-');
