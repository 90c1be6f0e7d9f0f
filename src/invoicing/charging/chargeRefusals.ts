import { amountWithCents, fromCents } from '@/core/money';
import { t, type TextKey } from '@/i18n/messages';
import type { ChargeRefusal } from './chargeCall';

const BY_CODE = new Map<string | undefined, TextKey>([
  ['autopay_not_enabled', 'invoices.chargeErrAutopayNotEnabled'],
  ['admin_required', 'invoices.chargeErrAdminRequired'],
  ['stripe_not_onboarded', 'invoices.chargeErrStripeNotOnboarded'],
  ['setup_required', 'invoices.chargeErrSetupRequired'],
  ['client_missing', 'invoices.chargeErrClientMissing'],
  ['legacy_authority_invalid', 'invoices.chargeErrLegacyAuthority'],
  ['amount_exceeds_limit', 'invoices.chargeErrOverLimit'],
  ['amount_exceeds_operator_limit', 'invoices.chargeErrOverOperatorLimit'],
  ['net_amount_too_low', 'invoices.chargeErrNetTooLow'],
  ['race_condition', 'invoices.chargeErrAlreadySettling'],
  ['checkout_active', 'invoices.chargeErrCheckoutActive'],
  ['invoice_changed', 'invoices.chargeErrInvoiceChanged'],
  ['card_payments_disabled', 'invoices.chargeErrCardsOff'],
  ['online_payments_off', 'invoices.chargeErrOnlineOff'],
  ['online_payments_unreadable', 'invoices.chargeErrServer'],
  ['server_misconfigured', 'invoices.chargeErrServer'],
  ['db_error', 'invoices.chargeErrServer'],
  ['internal_error', 'invoices.chargeErrServer'],
  ['authentication_required', 'invoices.chargeErrAuthRequired'],
  ['invoice_not_found', 'invoices.chargeErrInvoiceNotFound'],
  ['job_not_found', 'invoices.chargeErrJobNotFound'],
  ['job_invoice_mismatch', 'invoices.chargeErrJobInvoiceMismatch'],
  ['invalid_amount', 'invoices.chargeErrInvalidAmount'],
  ['not_authenticated', 'common.dbErrSessionNeedsRefresh'],
  ['mandate_invalid', 'invoices.chargeErrMandateInvalid'],
  ['payment_intent_mandate_invalid', 'invoices.chargeErrMandateInvalid'],
  ['payment_method_mandate_invalid', 'invoices.chargeErrMandateInvalid'],
]);

const BY_DECLINE_REASON = new Map<string | undefined, TextKey>([
  ['insufficient_funds', 'invoices.chargeErrInsufficientFunds'],
  ['expired_card', 'invoices.chargeErrExpiredCard'],
  ['incorrect_cvc', 'invoices.chargeErrIncorrectCvc'],
  ['card_declined', 'invoices.chargeErrCardDeclined'],
  ['generic_decline', 'invoices.chargeErrCardDeclined'],
  ['processing_error', 'invoices.chargeErrProcessing'],
]);

/** Why a charge was refused: in the user's language where the reason is known, else as the server put it. */
export function chargeRefusalText({ code, text, declineReason, limitCents = 0 }: ChargeRefusal): string {
  const key = code === 'stripe_error' ? BY_DECLINE_REASON.get(declineReason) : BY_CODE.get(code);
  if (!key) return text ?? t('invoices.chargeFailedUnknown');
  return t(key, { limit: amountWithCents(fromCents(limitCents)) });
}
