/** The most photos that one invoice shows to its client. */
export const INVOICE_PHOTO_LIMIT = 20;

export type PhotoTarget = { jobId: string; invoiceId?: undefined } | { invoiceId: string; jobId?: undefined };

/** A row of `job_photos`. It names either a job or an invoice. */
export interface JobPhoto {
  id: string;
  job_id: string | null;
  invoice_id: string | null;
  business_id: string;
  uploaded_by: string;
  storage_path: string;
  /** Shown on the invoice. */
  shared_with_client: boolean;
  created_at: string;
  /** Valid for an hour. Null when the image couldn't be reached. */
  signedUrl?: string | null;
}

export interface QueuedPhoto {
  /** Either this or `invoiceId` is set, as in `PhotoTarget`. */
  jobId?: string;
  invoiceId?: string;
  /** The path where the photo's copy was stored. Identifies the entry, but the app's folder may have moved since. */
  localPath: string;
  sharedWithClient: boolean;
  queuedAt: string;
  userId?: string;
  businessId?: string;
  /** The path in the bucket that the first upload used. */
  storagePath?: string;
  /** Tries that were refused. */
  attempts: number;
  /** Sent again only when the user asks for it. */
  stalled?: boolean;
  blockedReason?: 'photo_limit';
}
