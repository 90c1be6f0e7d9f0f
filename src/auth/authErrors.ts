import { NotStoredError, RegionUnavailableError } from '@/core/backend/state';
import { t, type TextKey } from '@/i18n/messages';

/** The service sends an address one mail a minute. */
export const MAILED_LATELY = /security purposes|\bafter \d+ seconds/i;

const WORDINGS: [refusal: RegExp, key: TextKey][] = [
  [/invalid login credentials/i, 'auth.incorrectCredentials'],
  [/email not confirmed/i, 'auth.emailUnconfirmed'],
  [/validate email address|email address .+ is invalid/i, 'settings.enterValidEmail'],
  [MAILED_LATELY, 'auth.resendWait'],
  [/rate limit|too many/i, 'auth.tooManyAttempts'],
  // The service's mail server or database is down.
  [/^(error sending|database error)/i, 'auth.resendLater'],
  [/network|fetch/i, 'common.connectionRetry'],
  // What the client says of a failure without a text, such as a gateway's.
  [/^(\{|HTTP \d)/, 'auth.connectionBody'],
];

/** The sign-in service's refusal in our words. One that we don't know stays as it is. */
export function friendlyAuthError(message: string): string {
  const wording = WORDINGS.find(([refusal]) => refusal.test(message));
  return wording ? t(wording[1]) : message;
}

/** Why a sign-in failed, when it wasn't the service that refused it. */
export function raisedAuthError(failure: unknown): string {
  if (failure instanceof RegionUnavailableError) return t('auth.regionalServerUnavailable');
  return t(failure instanceof NotStoredError ? 'auth.notStored' : 'auth.connectionBody');
}
