import { FunctionsFetchError } from '@supabase/supabase-js';
import { isRecord } from '@/core/json';
import { FunctionError } from '@/core/net';
import { getLanguage, t, type TextKey } from '@/i18n/messages';

/** A failure to set up card payments, in words for the user. */
export class StripeRecoveryError extends Error {}

/** The codes in the backend's replies, and in the link by which the processor's pages return. */
const BY_CODE = new Map<unknown, TextKey>([
  ['country_mismatch', 'settings.stripeCountryMismatch'],
  ['access_denied', 'settings.stripeSetupCancelled'],
  ['unauthorized', 'settings.stripeSignInAgain'],
  ['admin_required', 'settings.stripeAdminRequired'],
  ['owner_required', 'settings.stripeAdminRequired'],
  ['membership_unavailable', 'settings.stripeAccessUnavailable'],
  ['profile_missing', 'settings.stripeBusinessUnavailable'],
  ['profile_unavailable', 'settings.stripeBusinessUnavailable'],
  ['account_save_failed', 'settings.stripeSaveUnavailable'],
  ['not_configured', 'settings.stripeRegionUnavailable'],
  ['oauth_unavailable_us', 'settings.stripeOauthUnavailableUs'],
  ['us_platform_unavailable', 'settings.stripeUsPlatformUnavailable'],
]);

const BY_MESSAGE = new Map<string, TextKey>([
  ['Admin access required', 'settings.stripeAdminRequired'],
  ['Missing Authorization header', 'settings.stripeSignInAgain'],
  ['Please sign in again.', 'settings.stripeSignInAgain'],
]);

function wordingOf(failure: unknown): string | null {
  if (!isRecord(failure)) return null;
  const { code, country, message, error } = failure;
  if (code === 'unsupported_country') {
    return typeof country === 'string' && /^[a-z]{2}$/i.test(country)
      ? t('settings.stripeCountryUnsupported', { country: country.toUpperCase() })
      : t('settings.stripeCountryRequired');
  }
  const text = [message, error].find((value) => typeof value === 'string') ?? '';
  const key = BY_CODE.get(code) ?? BY_MESSAGE.get(text);
  if (key) return t(key);
  // The backend's own texts are in English.
  return text.trim() && getLanguage() === 'en' ? text : null;
}

export function stripeOnboardingError(failure: unknown): StripeRecoveryError {
  if (failure instanceof StripeRecoveryError) return failure;
  // The call got no answer, and this error's own message is too technical.
  if (failure instanceof FunctionsFetchError)
    return new StripeRecoveryError(t('settings.stripeConnectRetry'));
  const wording = wordingOf(failure instanceof FunctionError ? failure.body : failure);
  return new StripeRecoveryError(wording ?? t('settings.stripeConnectRetry'));
}

/** The error in the link to which the processor's pages returned, in words, or null. */
export function stripeReturnError(link: string): string | null {
  let code: string | null;
  try {
    code = new URL(link).searchParams.get('error');
  } catch {
    return null;
  }
  return code === null ? null : t(BY_CODE.get(code) ?? 'settings.stripeReturnFailed');
}
