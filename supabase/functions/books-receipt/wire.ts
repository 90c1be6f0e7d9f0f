// What the accountants' page on our site and the function tell each other.

export interface ReceiptRequest {
  business: string;
  /** The expense's id. */
  expense: string;
}

export type ReceiptAnswer =
  /** `link` works for a few minutes. */
  { success: true; link: string } | { success: false; code: 'access_denied' | 'not_signed_in' | 'not_found' };
