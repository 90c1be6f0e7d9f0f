import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { externalPage } from '@/platform/externalPage';
import type { PageOutcome } from '@/platform/externalPage/types';
import { STRIPE_RETURN_LINK } from '../../../supabase/functions/_shared/cards/accountWire';
import { type BrowserFlow, completeLinking, fetchSetupPage } from './accountData';
import { stripeOnboardingError, StripeRecoveryError, stripeReturnError } from './onboardingErrors';

const FAILURE_TITLES = {
  account_links: 'settings.stripeSetupFailed',
  oauth: 'settings.stripeConnectionFailed',
} as const;

/**
 * Opens the card processor's setup pages. Shows the owner an error message after a failure, except when the browser
 * itself fails. Returns false after any failure. Closing the pages is no failure: the owner may have finished by then.
 */
export async function setUpInBrowser(flow: BrowserFlow): Promise<boolean> {
  logger.logEvent('stripe_connect_start', { flow });
  externalPage.prepare();
  try {
    const url = await fetchSetupPage(flow);
    if (!url) throw new StripeRecoveryError(t('settings.stripeConnectRetry'));
    return await visit(flow, url);
  } catch (failure) {
    const { message } = stripeOnboardingError(failure);
    logFailure(flow, message);
    toastError(`${t(FAILURE_TITLES[flow])} — ${message}`);
    return false;
  } finally {
    externalPage.close();
  }
}

async function visit(flow: BrowserFlow, url: string): Promise<boolean> {
  let outcome: PageOutcome;
  try {
    outcome = await externalPage.open(url, STRIPE_RETURN_LINK);
  } catch (failure) {
    logger.logEvent('stripe_connect_browser_error', { flow, message: messageOf(failure).slice(0, 120) });
    return false;
  }

  // Closed by the user: iOS says "cancel", the other platforms "dismiss".
  if (outcome.type === 'cancel' || outcome.type === 'dismiss') {
    logger.logEvent('stripe_connect_dismiss', { flow });
    return true;
  }
  if (outcome.type !== 'success') {
    logger.logEvent('stripe_connect_browser_other', { flow, type: outcome.type });
    return false;
  }
  const returnLink = outcome.url ?? '';
  const refusal = stripeReturnError(returnLink);
  if (refusal) {
    logFailure(flow, refusal);
    toastError(refusal);
    return false;
  }
  if (flow === 'oauth') await completeLinking(returnLink);
  logger.logEvent('stripe_connect_redirect_success', { flow });
  return true;
}

const logFailure = (flow: BrowserFlow, reason: string) =>
  logger.logEvent('stripe_connect_fail', { flow, reason: reason.slice(0, 100) });
