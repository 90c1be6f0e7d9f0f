// What the app and `batch-charge-jobs` tell each other.

export interface BatchChargeRequest {
  /** At most 500 */
  jobIds: string[];
  /** True sends invoices, even to clients with AutoPay. */
  forceInvoice: boolean;
  /** The user agrees to send invoices that name no way to pay. */
  acknowledgeNoPaymentRail: boolean;
  /** Sends each invoice by the channel that the app shows for its client. No other value exists yet. */
  followDelivery: true;
  skipEmail: false;
}

export interface JobWithUnsentInvoice {
  id: string;
  invoice_id: string;
  /** What the client owes for the job, including tax */
  amount: number;
}

/**
 * `queued`: how many jobs this request has billed. This includes jobs in `unsent`, and jobs that a prepaid visit
 * covers.
 * `billed`: how many of the requested jobs are billed now, by this request or before. This leaves out jobs in `unsent`.
 * `unsent`: the jobs whose invoice the owner still has to share with the client.
 */
export type BatchChargeAnswer =
  | { success: true; queued: number; skipped: number; billed: number; unsent: JobWithUnsentInvoice[] }
  | { success: false; code: string; error?: string };
