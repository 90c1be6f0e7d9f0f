// What the app and `batch-charge-jobs` say to each other.

/** Jobs in one request */
export const MOST_BATCH_JOBS = 500;

/** Charges or invoices completed jobs. Each is taken once, however often it is sent. */
export interface BatchChargeRequest {
  jobIds: string[];
  /** Invoices all, and charges nobody. */
  forceInvoice: boolean;
  /** The user knows that the invoices don't say how to pay. */
  acknowledgeNoPaymentRail: boolean;
  skipEmail: boolean;
  /** Each invoice goes by the channel of its client. */
  followDelivery: boolean;
}

/** A refusal comes with status 400, and has taken none of the jobs. */
export type BatchChargeAnswer =
  | {
      success: true;
      /** Jobs that were taken. The others have been billed already, or have nothing to bill. */
      queued: number;
      skipped: number;
    }
  | { success: false; code: string; error?: string };

/** Refused until `acknowledgeNoPaymentRail` is set. */
export const PAYMENT_SETUP_REQUIRED = 'payment_setup_required';
export const PROPERTY_DELIVERY_MANUAL = 'property_delivery_manual_required';
