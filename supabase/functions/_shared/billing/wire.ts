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

export interface UnsentJob {
  id: string;
  invoice_id: string;
  /** What the client owes for the job, including tax */
  amount: number;
}

/**
 * `unsent` are jobs whose invoice the owner still has to share with the client.
 * `queued` counts the jobs that this batch has billed, even if they are in `unsent` or a prepaid visit covers them.
 * `billed` counts the jobs that are billed, also by earlier batches, except those in `unsent`.
 */
export type BatchChargeAnswer =
  | { success: true; queued: number; skipped: number; billed: number; unsent: UnsentJob[] }
  | { success: false; code: string; error?: string };
