import { t, type TextKey } from '@/i18n/messages';

const WORDINGS: [refusal: RegExp, key: TextKey][] = [
  [/invalid login credentials/i, 'auth.incorrectCredentials'],
  [/email not confirmed/i, 'auth.emailUnconfirmed'],
  [/rate limit|too many/i, 'auth.tooManyAttempts'],
  [/network|fetch/i, 'common.connectionRetry'],
  // What the client says of a failure without a text, such as a gateway's.
  [/^(\{|HTTP \d)/, 'auth.connectionBody'],
];

/** The sign-in service's refusal in our words. One that we don't know stays as it is. */
export function friendlyAuthError(message: string): string {
  const wording = WORDINGS.find(([refusal]) => refusal.test(message));
  return wording ? t(wording[1]) : message;
}
