// What the app and the functions that collect money tell each other.

export const REFUSALS = {
  not_authenticated: 'Your session needs a refresh. Close and reopen the app, then try again.',
  admin_required: 'Only the account owner can charge a saved card.',
  autopay_not_enabled: "AutoPay charging isn't enabled for your account.",
  invoice_not_found: 'That invoice no longer exists.',
  job_not_found: 'That job no longer exists.',
  job_invoice_mismatch: "This job and invoice don't match.",
  client_missing: "This invoice has no client attached, so there's nobody to charge.",
  is_quote: "A quote can't be paid. Turn it into an invoice first.",
  not_sent: 'This invoice has not been sent yet.',
  invoice_closed: "This invoice was voided, refunded or disputed, so it can't be paid.",
  invoice_changed: 'This invoice was just changed. Check its total and try again.',
  already_paid: 'This invoice is already paid.',
  race_condition:
    "A payment for this invoice is already settling. It'll show as paid once the bank confirms it.",
  checkout_active: 'This invoice already has a payment in progress. Wait for it to finish, then try again.',
  unmatched_payment:
    'An earlier total of this invoice was already paid online. Settle the difference directly.',
  invalid_amount: "That amount isn't valid. Check the invoice total.",
  net_amount_too_low: 'This amount is too small to charge: the card fees would be more than the payout.',
  amount_exceeds_limit: "This charge is over the client's authorised limit. Send a payment link instead.",
  stripe_not_onboarded: "Your Stripe setup isn't finished. Finish it in Settings → Payments first.",
  online_payments_off: 'Online payments are off. Turn them back on in Settings → Payments.',
  card_payments_disabled: 'Card payments are off. Turn them back on in Settings → Payments.',
  setup_required: 'This client has no active saved payment method. Send them a setup link first.',
  legacy_authority_invalid: "This client's saved payment setup is out of date. Send them a new setup link.",
  mandate_invalid: "The client's payment authority is no longer valid. Send them a new setup link.",
  authentication_required: "The client's bank wants them to approve this payment. Send them a payment link.",
  stripe_error: 'The payment did not go through. Nothing was charged.',
  processor_unreachable: "The card processor didn't answer. Nothing was changed: try again in a moment.",
  server_misconfigured: 'Online payments are not available at the moment.',
  setup_link_expired: 'This AutoPay link has been used or has expired.',
  too_many_tries: 'This invoice was tried too often. Send a payment link, or try again in an hour.',
  rate_limit: 'A setup link was sent recently. Please check messages or wait 10 minutes.',
} as const;

export type RefusalCode = keyof typeof REFUSALS;

/** The text that the AutoPay web page shows. "link_closed": the link was used, or is too old. */
export type AutopayOutcome = 'saved' | 'link_closed' | 'unavailable';

/** Comes with an error status, except for "rate_limit". A server fault is "internal_error", without `error`. */
interface Refused {
  success: false;
  code: RefusalCode | 'client_not_found' | 'not_signed_in' | 'invalid_request' | 'internal_error';
  error?: string;
}

export interface ChargeRequest {
  jobId: string;
  invoiceId: string;
}

/**
 * "processing": the bank is settling the payment, or the processor's answer is missing. After a refusal, nothing was
 * charged.
 */
export type ChargeAnswer =
  | { success: true; status: 'succeeded' | 'processing' }
  | (Refused & { decline_code?: string; stripe_code?: string; limit_cents?: number });

export interface MarkPaidRequest {
  invoiceId: string;
  paidAt?: string;
}
export type MarkPaidAnswer = { success: true; warning?: string } | Refused;

/** A link that doesn't apply is an empty text. */
export type InvoiceLinksAnswer =
  | { success: true; payUrl: string; setupUrl: string; viewUrl: string }
  | Refused;

export interface SetupLinkRequest {
  clientId: string;
  autoPayLimit?: number;
}
/** The page behind `url` offers all ways to pay that are switched on. `cardUrl` leads straight to the card's form. */
export type SetupLinkAnswer = { success: true; url: string; cardUrl?: string } | Refused;

export interface PaymentSheetRequest {
  invoiceId: string;
}
export type PaymentSheetAnswer =
  | {
      success: true;
      clientSecret: string;
      publishableKey?: string;
      /** Absent if the payment goes through our own account, as all payments do today. */
      stripeAccountId?: string;
      merchantCountry?: string;
      businessName?: string;
    }
  | { success: true; code: 'already_paid' }
  | Refused;
