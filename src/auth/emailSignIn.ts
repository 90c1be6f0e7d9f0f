/*
 * Signs a user in by email and password, or mails a link for a new password, in the regions that
 * the resolver proposes for the address. The sign-in asks them in turn and stops at a session or
 * at a refusal that isn't about the password, whereas the mail is requested from all of them at
 * once. `resolved` tells whether the address's region is known, and so whether a refusal can be
 * taken as final. The crew login shares the choice of regions and the time limit.
 */
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { getAuthRegionCandidates } from '@/core/backend/resolver';
import { getRegion, REGIONS, RegionUnavailableError } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { getDeviceLocales } from '@/platform/locale';
import { friendlyAuthError, signInFailureText } from './authErrors';
import { keepEmail } from './keptEmails';

/**
 * Milliseconds for one request, not for a whole sign-in: three regions that each answer just in
 * time take almost 45 seconds.
 */
export const AUTH_MS = 15_000;

/** Tries the regions in which the account may live. Returns what to tell the user, or null when signed in. */
export async function signInWithEmail(typedEmail: string, password: string): Promise<string | null> {
  const email = typedEmail.trim();
  if (!email || !password) {
    // The log gets the lengths only, never the address or the password.
    const lengths = { email_len: email.length, password_len: password.length };
    logger.logEvent('login_validation_block', lengths);
    return t('auth.fillAll');
  }
  logger.logEvent('login_attempt', { method: 'email' });
  try {
    const { configs, resolved } = await regionsToTry(email);
    let refusal: string | undefined;
    for (const config of configs) {
      const { auth } = buildRegionalClient(config);
      const { data, error } = await withTimeout(auth.signInWithPassword({ email, password }), AUTH_MS);
      if (data.session) {
        const isSwitched = config.region !== getRegion();
        await adoptRegionalSession(config, data.session);
        if (isSwitched) logger.logEvent('region_switch', { to: config.region });
        logger.logEvent('login_success', { method: 'email', region_switched: isSwitched });
        // Kept only after success, so a mistyped address doesn't fill the next form.
        await keepEmail('owner', email);
        return null;
      }
      refusal = error?.message;
      // A wrong password may be right for an account in the next region. Any other refusal, such
      // as an unconfirmed address, ends the search, or a later "Invalid login credentials" would
      // replace it.
      if (!refusal || !isWrongPassword(refusal)) break;
    }
    // Reached when there was no region to ask, or an answer had neither a session nor a message.
    // The `catch` below turns it into a text.
    if (!refusal) throw new RegionUnavailableError();
    logger.logEvent('login_fail', { method: 'email', reason: refusal.slice(0, 100) });
    if (resolved || !isWrongPassword(refusal)) return friendlyAuthError(refusal);
    // The region is unknown here and the last answer was a wrong password. If only two of three
    // regions were asked, the account may live in the third, so the text blames the server and not
    // the password.
    return t(configs.length < REGIONS.length ? 'auth.regionalServerUnavailable' : 'auth.incorrectOrNew');
  } catch (error) {
    return signInFailureText(error);
  }
}

/**
 * Mails a link to set a new password, and then continue on `page` of our web site. Returns what to tell the user when
 * that failed, else null.
 */
export async function sendResetPassword(
  typedEmail: string,
  page = '/reset-password',
): Promise<string | null> {
  const email = typedEmail.trim();
  if (!email) return t('auth.emailRequiredBody');
  try {
    const { configs, resolved } = await regionsToTry(email);
    const redirectTo = buildSettings.siteUrl() + page;
    // A refusal comes back as a value, so the other regions' answers still count. A request that
    // throws ends the wait at once, though other regions may already have sent their mail.
    const answers = await Promise.all(
      configs.map(async (config) => {
        const { auth } = buildRegionalClient(config);
        const { error } = await withTimeout(auth.resetPasswordForEmail(email, { redirectTo }), AUTH_MS);
        return { region: config.region, refusal: error?.message };
      }),
    );
    const failed = answers.find(({ refusal }) => refusal !== undefined);
    // Without a resolved region, success needs an answer from every region. Otherwise the account
    // might live where nobody was asked, and no mail would come.
    if (!failed && (resolved || configs.length === REGIONS.length)) {
      const region = resolved ? configs[0]?.region : 'US_AU_UK';
      logger.logEvent('login_reset_password_sent', { region, region_resolved: resolved });
      return null;
    }
    logger.logEvent('login_reset_password_fail', {
      region: failed?.region ?? 'unknown',
      region_resolved: resolved,
      reason: failed?.refusal?.slice(0, 80) ?? 'region_unavailable',
    });
    return failed?.refusal ? friendlyAuthError(failed.refusal) : t('auth.regionalServerUnavailable');
  } catch (error) {
    return signInFailureText(error);
  }
}

export const regionsToTry = (email: string) =>
  getAuthRegionCandidates(email, getDeviceLocales()[0]?.regionCode);

/**
 * Goes by the wording of the sign-in service. If that changed, the search would end at the first
 * region.
 */
const isWrongPassword = (refusal: string) => /invalid login credentials/i.test(refusal);
