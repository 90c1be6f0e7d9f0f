import { NotStoredError, RegionUnavailableError } from '@/core/backend/state';
import { t, type TextKey } from '@/i18n/messages';

/** Matches the refusal of a second mail to the same address within a minute. */
export const MAILED_LATELY = /security purposes|\bafter \d+ seconds/i;

/** The service answered, but its mail server or database failed. */
export const SERVICE_FAILED = /^(error sending|database error)/i;

const WORDINGS: [refusal: RegExp, key: TextKey][] = [
  [/invalid login credentials/i, 'auth.incorrectCredentials'],
  [/email not confirmed/i, 'auth.emailUnconfirmed'],
  [/validate email address|email address .+ is invalid/i, 'settings.enterValidEmail'],
  [MAILED_LATELY, 'auth.resendWait'],
  [/rate limit|too many/i, 'auth.tooManyAttempts'],
  [SERVICE_FAILED, 'auth.resendLater'],
  [/network|fetch/i, 'common.connectionRetry'],
  // The library's message for an error without a text, such as an error from a gateway.
  [/^(\{|HTTP \d)/, 'auth.connectionBody'],
];

/** The sign-in service's refusal in our words. Unknown refusals stay as they are. */
export function friendlyAuthError(message: string): string {
  const wording = WORDINGS.find(([refusal]) => refusal.test(message));
  return wording ? t(wording[1]) : message;
}

/** What to tell the user if a sign-in failed, but wasn't refused. */
export function signInFailureText(failure: unknown): string {
  if (failure instanceof RegionUnavailableError) return t('auth.regionalServerUnavailable');
  return t(failure instanceof NotStoredError ? 'auth.notStored' : 'auth.connectionBody');
}
