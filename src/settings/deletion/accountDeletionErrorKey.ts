import type { TextKey } from '@/i18n/messages';

/** Why an owner's account was not deleted, or may not have been. `message` is the backend's. */
export function accountDeletionErrorKey(
  message: unknown,
  timedOut: boolean,
  bankCloseFailed: boolean,
): TextKey {
  const words = typeof message === 'string' ? message : '';
  if (timedOut) return 'settings.deleteAccountTimeoutError';
  if (bankCloseFailed || /bank_feeds_disconnect_first|bank_feed_operation_in_progress/i.test(words))
    return 'settings.deleteAccountBankCloseFailed';
  if (
    /(seasonal_charge|autopay_payment|payment_sheet|invoice_payment)_in_progress|invoice delivery in progress/i.test(
      words,
    )
  )
    return 'settings.deleteAccountPaymentInProgress';
  return 'settings.deleteAccountFailedGeneric';
}
