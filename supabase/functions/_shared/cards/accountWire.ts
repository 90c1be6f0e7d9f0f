// The requests and answers between the app and the functions for a business's account at the card processor.

/** The processor's pages lead phones back to this link, with `error` if the setup failed, or `result` after linking. */
export const STRIPE_RETURN_LINK = 'tavrel://stripe-return';
/** The only accepted `returnUrl` is the backend's address with this path. */
export const RETURN_PATH = '/functions/v1/mobile-redirect';

/** The countries in which an owner can link an account that they have already. */
export const LINKING_COUNTRIES = ['AU', 'GB', 'CA', 'NZ'];

export type AccountPlatform = 'us' | 'au';

export type AccountRefusalCode =
  | 'unauthorized'
  | 'owner_required'
  | 'unsupported_country'
  | 'country_mismatch'
  | 'access_denied'
  | 'account_save_failed'
  | 'not_configured'
  | 'oauth_unavailable_us'
  | 'setup_failed';

export interface AccountRefused {
  success: false;
  code: AccountRefusalCode | 'rate_limit' | 'invalid_request' | 'internal_error';
  /** Only for "unsupported_country". */
  country?: string | null;
  error?: string;
}

export interface OnboardingRequest {
  returnUrl: string;
}
/**
 * The answer of `stripe-connect-onboarding` and `stripe-connect-oauth/init`. `url` is a page of the card processor.
 * From there, the owner returns to our site if the request came from the site, and otherwise to the app.
 */
export type AccountLinkAnswer = { success: true; url: string } | AccountRefused;

/** For `stripe-connect-oauth/complete`. The return link's `result` works for ten minutes, also repeatedly. */
export interface LinkingCompleteRequest {
  result: string;
}

export type AccountSessionAnswer =
  | { success: true; client_secret: string; publishable_key: string; platform: AccountPlatform }
  | AccountRefused;

/** Amounts are in cents. */
export interface PayoutOffer {
  amount: number;
  currency: string;
  /** The processor's id of the debit card or bank account. */
  destination: string;
  destinationLabel: string;
  feeEstimate: number;
}
export type PayoutQuoteAnswer =
  | ({ success: true; available: true } & PayoutOffer)
  | { success: true; available: false }
  | PayoutRefused;

export type PayoutRequest = Pick<PayoutOffer, 'amount' | 'currency' | 'destination'> & { requestId: string };

/** These codes mean that the offer no longer holds. */
export const OFFER_CHANGED = [
  'nothing_available',
  'amount_invalid',
  'currency_changed',
  'amount_changed',
  'destination_changed',
];
/** After these codes, money may have moved. */
export const PAYOUT_UNKNOWN = ['payout_unconfirmed', 'server_error'];

interface PayoutRefused {
  success: false;
  code: string;
  message?: string;
}
/** `arrivalDate` is in seconds since 1970. */
export type PayoutAnswer =
  | { success: true; payoutId: string; amount: number; currency: string; arrivalDate?: number; fee?: number }
  | PayoutRefused;
