// What the accountants' page on our site and the function tell each other.

export interface ReceiptRequest {
  business: string;
  /** Its id. */
  expense: string;
}

export type ReceiptAnswer =
  /** For a few minutes. */
  { success: true; link: string } | { success: false; code: 'access_denied' | 'not_signed_in' | 'not_found' };
