import type { User } from '@supabase/supabase-js';
import { adoptRegionalSession, buildRegionalClient, switchClientToRegion } from '@/core/backend/client';
import { registerRegion, signupRegionForDevice } from '@/core/backend/resolver';
import { clientReplacedSinceBoot, getClient, getRegion, type RegionConfig } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { flushRemoteEvents } from '@/core/logging/remoteEvents';
import { isOfflineFailure, pause, withTimeout } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { updates } from '@/platform/updates';
import { friendlyAuthError, MAILED_LATELY, SERVICE_FAILED } from './authErrors';
import { AUTH_MS } from './emailSignIn';
import { keepEmail } from './keptEmails';

export interface NewOwner {
  email: string;
  password: string;
  /** Of the business. */
  country: string;
  referralCode: string;
}

type Outcome =
  | 'signed_in'
  /** The user must first open the link in a mail. */
  | 'confirm_email'
  /** Like "confirm_email", but the user had signed up before: only the password from then counts. */
  | 'confirm_earlier'
  /** There is an account already, and signing in to it failed. */
  | 'account_exists'
  /** In words for the user. */
  | { refusal: string };

export const MIN_PASSWORD_LENGTH = 6;
const REGISTER_PAUSE_MS = 1500;
const FLUSH_MS = 2000;

/** Makes the account in the region of the business's country. Throws when the backend can't be reached. */
export async function signUp({ password, country, ...typed }: NewOwner): Promise<Outcome> {
  const email = typed.email.trim();
  const referralCode = typed.referralCode.trim();
  const registered = await register(email, country);
  const isAmerican = country.toUpperCase() === 'US';
  if (registered && isAmerican && registered.region !== 'US') {
    if (await signInExistingAccount(registered, email, password)) return 'signed_in';
  }

  const config = signupRegionForDevice(country, registered);
  const isSwitched = await switchClientToRegion(config);
  const region = getRegion();
  logger.logEvent('signup_attempt', {
    region,
    device_country: country,
    region_switched: isSwitched,
    referral_present: referralCode !== '',
  });
  const data = { referral_code: referralCode || undefined, region, business_country: country };
  const answer = await withTimeout(getClient().auth.signUp({ email, password, options: { data } }), AUTH_MS);
  const refusal = answer.error?.message ?? (isMadeUp(answer.data.user) ? ALREADY_REGISTERED : undefined);
  if (isOfflineFailure(answer.error) && !SERVICE_FAILED.test(refusal ?? '')) throw answer.error;

  // A refusal that matches `MAILED_LATELY` counts as a success: the account exists, and its mail was sent less than a
  // minute ago.
  if (refusal !== undefined && !MAILED_LATELY.test(refusal)) {
    const isKnown = refusal.toLowerCase().includes(ALREADY_REGISTERED);
    const reason = refusal.slice(0, 80);
    logger.logEvent('signup_fail', { region, already_registered: isKnown, reason });
    if (!isKnown)
      return { refusal: TOO_WEAK.test(refusal) ? t('auth.passwordWeak') : friendlyAuthError(refusal) };
    return (await signInExistingAccount(config, email, password)) ? 'signed_in' : 'account_exists';
  }
  if (!answer.data.session) {
    logger.logEvent('signup_email_confirm_required', { region });
    return refusal !== undefined || wasMadeEarlier(answer.data.user) ? 'confirm_earlier' : 'confirm_email';
  }
  logger.logEvent('signup_success', { region, region_switched: isSwitched });
  if (clientReplacedSinceBoot()) await startAnew();
  return 'signed_in';
}

async function register(email: string, country: string): Promise<RegionConfig | null> {
  const registered = await registerRegion(email, country);
  if (registered) return registered;
  await pause(REGISTER_PAUSE_MS);
  return registerRegion(email, country);
}

const ALREADY_REGISTERED = 'already registered';
const TOO_WEAK = /weak|easy to guess|pwned/i;

/**
 * Where addresses must be confirmed, the service hides that an address has a confirmed account: it returns a made-up
 * user, and mails nothing.
 */
const isMadeUp = (user: User | null) => user?.identities?.length === 0;

const SAME_SIGN_UP_MS = 30_000;

/** Whether an earlier sign-up made the account. If this sign-up made it, the mail was sent at once. */
const wasMadeEarlier = (user: User | null) =>
  Date.parse(user?.confirmation_sent_at ?? '') - Date.parse(user?.created_at ?? '') > SAME_SIGN_UP_MS;

/** Restarts the app, so that all screens use the new region. */
async function startAnew(): Promise<void> {
  await withTimeout(flushRemoteEvents(), FLUSH_MS).catch(() => {});
  await updates.reload().catch(() => {});
}

async function signInExistingAccount(
  config: RegionConfig,
  email: string,
  password: string,
): Promise<boolean> {
  try {
    const { auth } = buildRegionalClient(config);
    const { data } = await withTimeout(auth.signInWithPassword({ email, password }), AUTH_MS);
    if (!data.session) return false;
    await adoptRegionalSession(config, data.session);
    await keepEmail('owner', email);
    logger.logEvent('signup_existing_account_signed_in', { region: config.region });
    return true;
  } catch {
    return false;
  }
}

/** Mails the confirmation link again. Returns what to tell the user when that failed, else null. */
export async function resendConfirmation(email: string): Promise<string | null> {
  function failed(reason: string | undefined, key: TextKey): string {
    logger.logEvent('signup_confirmation_resend_fail', { reason: reason?.slice(0, 80) || 'unknown' });
    return t(key);
  }
  try {
    const resend = getClient().auth.resend({ type: 'signup', email: email.trim() });
    const { error } = await withTimeout(resend, AUTH_MS);
    if (error) {
      const isTooSoon = MAILED_LATELY.test(error.message) || /rate limit/i.test(error.message);
      return failed(error.message, isTooSoon ? 'auth.resendWait' : 'auth.resendLater');
    }
    logger.logEvent('signup_confirmation_resent', { region: getRegion() });
    return null;
  } catch (error) {
    return failed((error as Error).message, 'auth.resendLater');
  }
}
